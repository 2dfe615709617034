// @vitest-environment jsdom
import { get } from 'svelte/store';
import { expect, test, vi } from 'vitest';
import { toasts } from '@/app/notices';
import { deleteFile } from '@/platform/files';
import { Updates } from './updates.svelte';

/**
 * Vitest moves `vi.mock` calls above the imports, so the folder that their factories share has to
 * be hoisted as well.
 */
const phone = vi.hoisted(() => ({ files: [] as { name: string; size: number; mtime: number }[] }));
vi.mock('@/platform/native', () => ({ isNative: true }));
vi.mock('@/platform/files', () => ({
  listFolder: async () => phone.files,
  deleteFile: vi.fn(async () => void (phone.files = [])),
}));

test('downloaded packages are shown until they are really deleted', async () => {
  phone.files = [{ name: 'zelvora-9.0.0.apk', size: 5, mtime: 0 }];
  // Only the first deletion fails. The second uses the mock's own function, which empties the
  // folder, so the total goes from 5 to 0 bytes.
  vi.mocked(deleteFile).mockRejectedValueOnce(new Error('busy'));
  const updates = new Updates();
  await updates.clearCache();
  expect(updates.cache?.totalBytes).toBe(5);
  await updates.clearCache();
  expect(updates.cache?.totalBytes).toBe(0);
  expect(get(toasts).map(({ message }) => message)).toEqual(['Delete failed', 'Cache cleared.']);
});
