// @vitest-environment jsdom
import { get } from 'svelte/store';
import { expect, test, vi } from 'vitest';
import { toasts } from '@/app/notices';
import { currentUser, LOCAL_USER } from '@/app/session';
import { getAutoCheck } from '@/app/updates/stored-state';
import { Updates } from './updates.svelte';

// The switch is flipped from whatever it starts as, so the test holds for either stored default.
test('if the server didn’t get the change, its update check still shows as on', async () => {
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('no network')));
  // `toggleAuto` takes a change back only for an admin outside the native app, so this role is
  // needed to get there.
  currentUser.set({ ...LOCAL_USER, role: 'admin' });
  const updates = new Updates();
  const before = updates.auto;
  await updates.toggleAuto(!before);
  expect([updates.auto, getAutoCheck()]).toEqual([before, before]);
  expect(get(toasts).map(({ message }) => message)).toEqual(['Save failed']);
});
