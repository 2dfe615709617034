/*
 * Changes the account during the upload of an import's picture, and checks that `sendImport` then
 * rejects with `AccountChanged` after one upload, without sending the records.
 */
import { expect, test, vi } from 'vitest';
import { accountChanged } from '@/app/session';
import { AccountChanged } from './account-check';
import { sendImport } from './import';

vi.stubGlobal('localStorage', { getItem: () => null, setItem() {}, removeItem() {} });

test('an import never reaches another account, also if somebody signs in meanwhile', async () => {
  const ask = vi.fn();
  const upload = vi.fn(async () => {
    accountChanged();
    return '/uploads/soup.png';
  });
  // Only a picture held as text reaches `upload`, where the account changes.
  const foodList = [{ name: 'Soup', imgUrl: 'data:image/png;base64,AAAA' }];
  await expect(sendImport({ foodList }, ask, upload)).rejects.toThrow(AccountChanged);
  expect(upload).toHaveBeenCalledOnce();
  expect(ask).not.toHaveBeenCalled();
});
