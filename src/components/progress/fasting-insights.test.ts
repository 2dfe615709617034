// @vitest-environment jsdom
import { mount, unmount } from 'svelte';
import { get } from 'svelte/store';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Fast } from '@/domain/records';

/**
 * The factory of the mock below reads this list, and both are moved above the imports, so it must
 * be hoisted too.
 */
const fasts = vi.hoisted(() => {
  const end_at = new Date().toISOString();
  const start = (hours: number) => new Date(Date.parse(end_at) - hours * 3_600_000).toISOString();
  // The first fast lasts 15 h 59 min 59 s, one second less than its goal of 16 h. The second
  // exceeds the same goal by half an hour.
  return [
    { id: 2, start_at: start(15 + 3599 / 3600), end_at, goal_hours: 16 },
    { id: 1, start_at: start(16.5), end_at, goal_hours: 16 },
  ] as Fast[];
});
const deleteFast = vi.hoisted(() => vi.fn(async () => {}));
vi.mock('@/data/api/fasts', () => ({
  getActiveFast: async () => null,
  getFasts: async () => fasts,
  deleteFast,
}));
vi.hoisted(() =>
  Object.assign(window, { matchMedia: () => ({ matches: false, addEventListener() {} }) }),
);
// jsdom doesn't implement `animate`, which Svelte's transitions call on elements.
Element.prototype.animate ??= () => ({ cancel() {}, finished: Promise.resolve() }) as never;

import { confirmRequest, toasts } from '@/app/notices';
import { settings } from '@/app/settings';
import FastingInsights from './FastingInsights.svelte';

test('a fast is removed only after a confirmation, and stays if that fails', async () => {
  settings.fastingEnabled.set(true);
  const card = mount(FastingInsights, { target: document.body });
  onTestFinished(() => unmount(card));
  const shows = (text: string) => vi.waitFor(() => expect(document.body.textContent).toMatch(text));
  // An `aria-label` takes precedence over the text of a button. The first match in the document is
  // clicked, and a missing one throws.
  const press = (name: string) =>
    [...document.querySelectorAll('button')]
      .find((one) => (one.getAttribute('aria-label') ?? one.textContent).trim().endsWith(name))!
      .click();

  await shows('2 fasts logged');
  press('Show Recent Fasts');
  // The length is rounded up to 16h 00m, yet the goal doesn't count as reached, so it says "close"
  // instead of showing a tick.
  await shows('16h 00m Goal 16h close');
  await shows('16h 30m Goal 16h ✓');

  function remove(answer: boolean) {
    press('Remove this fast');
    get(confirmRequest)!.resolve(answer);
  }
  // Only the next call is rejected. The refused removal must not use it up, so the error belongs
  // to the first confirmed one.
  deleteFast.mockRejectedValueOnce(new Error('Not now'));
  remove(false);
  remove(true);
  await vi.waitFor(() => expect(get(toasts)).toMatchObject([{ message: 'Not now' }]));
  remove(true);
  await shows('1 fast logged');
  // One call failed and one succeeded. The refusal made none, otherwise this would be 3.
  expect(deleteFast).toHaveBeenCalledTimes(2);
});
