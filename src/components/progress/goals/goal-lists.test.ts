// @vitest-environment jsdom
import { mount, unmount } from 'svelte';
import { expect, test, vi } from 'vitest';

/**
 * Both cases share this plain object. It isn't reactive, so `water` has to be set before mounting.
 */
const screen = vi.hoisted(() => ({ water: null as number | null }));
vi.mock('./screen.svelte', () => ({ getScreen: () => screen }));

import { settings } from '@/app/settings';
import GoalLists from './GoalLists.svelte';

test.each([
  ['a day that could not be read', null, /^\s*2,500\s+ml\s*$/],
  ['a day without water', 0, /^\s*0 \/\s+2,500\s+ml\s*$/],
])('the water of %s', async (_, water, text) => {
  settings.waterGoalMl.set(2500);
  screen.water = water;
  const lists = mount(GoalLists, { target: document.body, props: { rows: [] } });
  expect(document.querySelector('.values')!.textContent).toMatch(text);
  // Without this, the next case would find the `.values` element of the earlier list first.
  await unmount(lists);
});
