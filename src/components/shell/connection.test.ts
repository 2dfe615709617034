// @vitest-environment jsdom
import { flushSync, mount, unmount } from 'svelte';
import { get } from 'svelte/store';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { syncState, type SyncState } from '@/data/sync';
import ConnectionBanner from './ConnectionBanner.svelte';

const { fullSync } = vi.hoisted(() => {
  window.matchMedia = (() => ({ matches: false, addEventListener() {} })) as never;
  return { fullSync: vi.fn() };
});
vi.mock('@/data/sync', async (original) => ({
  ...(await original<typeof import('@/data/sync')>()),
  fullSync,
}));

let banner: Record<string, unknown>;
beforeEach(() => {
  document.documentElement.className = 'no-animations';
  banner = mount(ConnectionBanner, { target: document.body });
});
afterEach(() => unmount(banner));

const change = (part: Partial<SyncState>) => {
  syncState.update((state) => ({ ...state, ...part }));
  flushSync();
};
const button = (name: string) =>
  [...document.querySelectorAll('button')].find(
    (one) => (one.ariaLabel ?? one.textContent).trim() === name,
  );

test('a failed sync is shown if the person asked for it, until they dismiss it', () => {
  change({ error: 'Push failed: 500' });
  expect(document.querySelector('[role=status]')).toBeNull();
  change({ showErrorBanner: true });
  expect(document.body.textContent).toContain('Push failed: 500');
  button('Dismiss sync message')!.click();
  flushSync();
  expect(document.querySelector('[role=status]')).toBeNull();
  expect(get(syncState).error).toBe('Push failed: 500');
});

test('"try again" waits for the running sync, then syncs once more', async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  change({ showErrorBanner: true, error: 'No', syncing: true });
  fullSync.mockResolvedValueOnce({ ok: false, reason: 'busy' }).mockResolvedValueOnce({ ok: true });
  button('Retry')!.click();
  await vi.waitFor(() => expect(button('Retrying…')?.disabled).toBe(true));
  expect(fullSync).toHaveBeenCalledTimes(1);
  change({ syncing: false });
  await vi.waitFor(() => expect(button('Retry')?.disabled).toBe(false));
  expect(fullSync.mock.calls).toEqual([
    [false, true, true],
    [false, true, true],
  ]);
});
