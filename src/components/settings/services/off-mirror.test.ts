// @vitest-environment jsdom
import { flushSync, mount } from 'svelte';
import { expect, test, vi } from 'vitest';
import { currentUser, LOCAL_USER } from '@/app/session';
import OffMirror from './OffMirror.svelte';

vi.mock('@/data/api/off-mirror', () => ({
  getOffMirrorStatus: async () => ({ refresh_interval: 'monthly' }),
  // Each attempt to save fails, as if the server had refused it.
  setMirrorSchedule: () => Promise.reject(new Error('Not now.')),
}));

test('an interval that the server refused is not shown as chosen', async () => {
  currentUser.set({ ...LOCAL_USER, role: 'admin' });
  mount(OffMirror, { target: document.body });
  flushSync();
  const select = document.querySelector('select')!;
  // The status arrives later, so the test waits until the select shows it and can be used.
  await vi.waitFor(() => expect([select.value, select.disabled]).toEqual(['monthly', false]));
  select.value = 'daily';
  select.dispatchEvent(new Event('change', { bubbles: true }));
  flushSync();
  // While the save is under way, the new choice is visible but locked.
  expect([select.value, select.disabled]).toEqual(['daily', true]);
  // After the refusal the stored interval is back.
  await vi.waitFor(() => expect([select.value, select.disabled]).toEqual(['monthly', false]));
});
