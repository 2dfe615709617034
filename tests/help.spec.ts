/*
 * Checks that a message logged on a phone can be read in the app, shared as a file and cleared,
 * and that the shared file leaves out the session token.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from './journey';

test('people can read and share the log, and it contains no secrets', async ({ open }) => {
  const { page, phone } = await open('phone with server', { account: 'ada' });
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await page.evaluate(() => void (location.hash = '/settings/helpImprove'));
  await page.getByText('Diagnostic Mode', { exact: true }).click();
  await page.evaluate(() => console.log('coffee at noon'));

  await button('View logs').click();
  await expect(page.getByRole('textbox', { name: 'Zelvora diagnostic logs' })).toHaveValue(
    /coffee at noon/,
  );
  await button('Share log file').click();
  await expect.poll(() => phone.share.shared.length).toBe(1);
  const { url = '' } = phone.share.shared[0]!;
  // The app shares a URL; `phone.file` turns its path into a place that Node can read.
  const text = readFileSync(phone.file(new URL(url).pathname), 'utf8');
  expect(text).toMatch(/^Zelvora v1\.4\.0 · native \(server\) ·/);
  expect(text).toContain('coffee at noon');
  const item = { prefixedKey: 'capacitor-storage_zv:authToken' };
  // The token comes from the phone's secure storage, where opening with an account put it, so the
  // check looks for the value of this very run.
  expect(text).not.toContain(phone.secureStorage.methods.internalGetItem(item).data);

  await button('Clear').click();
  await button('Close').click();
  await button('View logs').click();
  await expect(page.getByRole('textbox', { name: 'Zelvora diagnostic logs' })).not.toHaveValue(
    /coffee/,
  );
});
