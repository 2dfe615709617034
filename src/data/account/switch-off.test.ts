import { expect, test, vi } from 'vitest';
import { startBrowser } from '../../../tests/support/signed-in';

test('photos that still wait when all accounts are ended are sent without one', async () => {
  const { ann, faults, ZvApi, pendingCount } = await startBrowser();
  const heal = faults.answer('POST /api/upload', 500, '<h1>No space left</h1>');
  const imgUrl = await ZvApi.uploadImage(new File(['GIF89a of soup'], 'soup.gif'));
  await ZvApi.createFood({ name: 'Soup', imgUrl, nutrition: {} });
  const { switchAccountsOff } = await import('./switch-off');
  await switchAccountsOff();
  expect(await pendingCount()).toBe(1);
  heal();
  const seen = async () => (await fetch(ann.url + imgUrl)).text();
  await vi.waitFor(async () => expect(await seen()).toBe('GIF89a of soup'));
});
