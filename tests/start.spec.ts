/*
 * Checks what somebody sees while the app starts under bad conditions: a database that won't open,
 * a foreign page around it, a stylesheet that is lost and a sign-in script that is slow. Each test
 * sets up its obstacle before it opens the page, because the app meets it during loading, and then
 * looks only at what the browser shows.
 */
import { Hono } from 'hono';
import { listen } from '../server/listen';
import { expect, test } from './journey';

test('a browser that refuses its database says what helps, and can try again', async ({
  server,
  page,
}) => {
  await page.addInitScript(() => {
    const open = IDBFactory.prototype.open;
    IDBFactory.prototype.open = function (name, version) {
      // This script runs again at each load, where a variable would start afresh. The session
      // storage survives a reload of the tab, so only the first opening fails and the one after
      // Retry succeeds.
      if (name !== 'zelvora' || sessionStorage.getItem('freed'))
        return open.call(this, name, version);
      sessionStorage.setItem('freed', '1');
      throw new Error('The disk is full.');
    };
  });
  await page.goto(server.url);
  await expect(page.getByRole('alert')).toContainText('Could not open the local database.');
  await page.getByRole('button', { name: 'Retry' }).click();
  await expect(page.getByRole('heading', { name: 'Diary' })).toBeVisible();
});

test('another site can’t show the app in a frame @chromium', async ({ server, page, refused }) => {
  const addresses = ['', 'index.html', '#/foods', '#/settings', '#/login', 'api/auth/status'];
  const frames = addresses.map((path) => `<iframe src="${server.url}/${path}"></iframe>`);
  const app = new Hono().get('/', (c) => c.html(frames.join('')));
  const elsewhere = await listen(app, 0, '127.0.0.1');
  await page.goto(elsewhere.url);
  // The first frame is the page itself, so the rest are the iframes.
  const shown = () =>
    page
      .frames()
      .slice(1)
      .map((frame) => frame.url());
  await expect.poll(shown).toEqual(addresses.map(() => 'chrome-error://chromewebdata/'));
  await expect.poll(() => refused.length).toBe(addresses.length);
  refused.length = 0;
  await elsewhere.close();
});

test('styles that didn’t arrive are fetched again with the next screen', async ({
  server,
  page,
}) => {
  await page.route(/later-.*css/, (route) => route.abort(), { times: 1 });
  // The wait begins before the page opens, since the request may fail before `goto` returns.
  const failed = page.waitForEvent('requestfailed', (request) => /later-/.test(request.url()));
  await page.goto(server.url);
  await failed;
  await page.getByRole('button', { name: 'Settings' }).click();
  await expect(page.getByRole('button', { name: 'Appearance' })).toHaveCSS('display', 'flex');
});

test('who is signed out sees the mark until the sign-in page is there', async ({
  server,
  page,
}) => {
  await server.signUp('ann');
  let answer = () => {};
  // A promise runs its function at once, so `answer` already releases the script when the route is
  // set up.
  const held = new Promise<void>((resolve) => (answer = resolve));
  await page.route(/LoginPage-.*js/, (route) => held.then(() => route.continue()));
  const asked = page.waitForRequest(/LoginPage-.*js/);
  await page.goto(server.url);
  await asked;
  await expect(page.locator('#app > .toasts')).toBeAttached();
  await expect(page.locator('#app')).toHaveCSS('background-image', /svg/);
  answer();
  await expect(page.getByLabel('Username')).toBeVisible();
  await expect(page.locator('#app')).toHaveCSS('background-image', 'none');
});
