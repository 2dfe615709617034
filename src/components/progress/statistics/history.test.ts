// @vitest-environment jsdom
import { flushSync, mount, unmount } from 'svelte';
import { expect, onTestFinished, test, vi } from 'vitest';
import { datesBetween } from '@/domain/series';

/**
 * The range touches January, February, March and April, so four months are expected below.
 */
const series = datesBetween('2026-01-30', '2026-04-02').map((date) => ({ date, val: 1 }));
// Vitest moves this call above the imports. That works because series is read only when
// getStatistics runs, which is after the mount.
vi.mock('./statistics.svelte', () => ({ getStatistics: () => ({ series, unit: 'g' }) }));

import History from './History.svelte';

test('a long history opens with its newest month, and every month can be closed', () => {
  const list = mount(History, { target: document.body });
  onTestFinished(() => unmount(list));
  const months = [...document.querySelectorAll<HTMLElement>('[aria-expanded]')];
  const open = () =>
    months.map((month) => month.ariaExpanded ?? month.getAttribute('aria-expanded'));
  // Svelte applies state changes later by default, so flushSync is needed before the attributes
  // are read again.
  const tap = (place: number) => flushSync(() => months[place]!.click());

  expect(open()).toEqual(['true', 'false', 'false', 'false']);
  tap(0);
  expect(open()).toEqual(['false', 'false', 'false', 'false']);
  tap(2);
  expect(open()).toEqual(['false', 'false', 'true', 'false']);
  tap(2);
  expect(open()).toEqual(['false', 'false', 'false', 'false']);
});
