/*
 * Checks that photos and foods which still wait in a browser reach the server after its accounts
 * have ended. In one test this browser ends them itself; in the other it learns of it when
 * loadAuthState asks the server again. Both compare the photo's text, fetched from the address
 * that uploadImage gave out before the server had the file.
 */
import { expect, test, vi } from 'vitest';
import { startBrowser } from '../../../tests/support/signed-in';

test('photos that still wait when all accounts are ended are sent without one', async () => {
  const { ann, faults, ZvApi, pendingCount } = await startBrowser();
  const heal = faults.answer('POST /api/upload', 500, '<h1>No space left</h1>');
  const imgUrl = await ZvApi.uploadImage(new File(['GIF89a of soup'], 'soup.gif'));
  await ZvApi.createFood({ name: 'Soup', imgUrl, nutrition: {} });
  const { switchAccountsOff } = await import('./switch-off');
  await switchAccountsOff();
  // Only the upload was refused, so one thing still waits after the switch.
  expect(await pendingCount()).toBe(1);
  heal();
  const seen = async () => (await fetch(ann.url + imgUrl)).text();
  await vi.waitFor(async () => expect(await seen()).toBe('GIF89a of soup'));
});

test('what still waits in another browser when all accounts are ended is sent without one', async () => {
  const { ann, connect, ZvApi, wireOffline } = await startBrowser();
  const { loadAuthState } = await import('./session');
  await loadAuthState();
  connect(false);
  wireOffline();
  const imgUrl = await ZvApi.uploadImage(new File(['GIF89a of soup'], 'soup.gif'));
  await ZvApi.createFood({ name: 'Soup', imgUrl, nutrition: {} });
  // Somebody does it on a phone, and this page is opened again.
  const { currentUser } = await import('@/app/session');
  // Stands for the reopened page, which shows nobody yet. The connection must be back before
  // loadAuthState, or the server couldn't say that its accounts are gone.
  currentUser.set(null);
  await ann.del('/auth/management');
  connect(true);
  await loadAuthState();
  const there = () => fetch(`${ann.url}/api/foods`).then((answer) => answer.json());
  await vi.waitFor(async () => expect(await there()).toMatchObject([{ img_url: imgUrl }]));
  const seen = async () => (await fetch(ann.url + imgUrl)).text();
  await vi.waitFor(async () => expect(await seen()).toBe('GIF89a of soup'));
});
