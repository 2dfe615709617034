/*
 * Checks that signing out, or losing the session, leads to the sign-in page even when something is
 * in the way: full storage, no network, an unsaved change, or page code that can't be loaded. Each
 * test opens the app, brings about one such obstacle, and then uses the menu as a person would.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './journey';

const signInPage = (page: Page) => page.getByText('Sign in to your account');
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

async function signOut(page: Page) {
  await page.getByRole('button', { name: 'Open menu' }).click();
  await button(page, 'Sign Out').click();
}
/** Whether the code of the sign-in page has come, with all that it needs: then nothing more comes. */
function hasItsCode() {
  const files = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
  const last = Math.max(...files.map(({ responseEnd }) => responseEnd));
  return files.some(({ name }) => name.includes('LoginPage')) && performance.now() - last > 500;
}

test('people can sign out with full storage and without a connection', async ({ open }) => {
  const app = await open('web', { account: 'Ada' });
  const { page } = app;
  // The code of the sign-in page is loaded early, because there may be no network later.
  await page.waitForFunction(hasItsCode);
  await page.evaluate(() => {
    // The sizes go from 4,194,304 characters down to 1, four times each. A size that no longer
    // fits is skipped, and smaller ones fill the rest, so the catch belongs inside the loops.
    for (let size = 2 ** 22; size >= 1; size /= 2)
      for (let part = 0; part < 4; part++)
        try {
          localStorage.setItem(`${size} ${part}`, 'x'.repeat(size));
        } catch {}
  });
  await app.goOffline();
  await signOut(page);
  await expect(signInPage(page)).toBeVisible();
  await app.goOnline();
  await app.reload();
  await expect(signInPage(page)).toBeVisible();
  // The same has to work in a browser that doesn't know that the server has accounts.
  await page.evaluate(() => localStorage.removeItem('zv:cachedUserMgmt'));
  await page.evaluate(() => {
    try {
      // Removing the entry made some room, which has to be filled again. The values are empty but
      // the keys take space, and the loop ends only when storing one fails.
      for (let left = 0; ; left++) localStorage.setItem(`left ${left}`, '');
    } catch {}
  });
  await app.reload();
  await expect(signInPage(page)).toBeVisible();
});

test('who signs out right after logging something is asked only if it doesn’t arrive', async ({
  open,
  server,
}) => {
  const { page } = await open('web', { account: 'Ada' });
  const save = server.faults.hold('PUT /api/diary/:date');
  await button(page, 'Quick calories for Lunch').click();
  await page.getByRole('dialog').getByLabel('Energy').fill('240');
  await page.keyboard.press('Enter');
  await signOut(page);
  await expect(page.getByText(/^1 change has not reached your server yet/)).toBeVisible();
  // Escape leaves the person signed in, with the change still waiting.
  await page.keyboard.press('Escape');
  await signOut(page);
  await page.waitForTimeout(1000);
  // The save gets through while the second sign-out is under way, which then has to finish without
  // another click.
  save();
  await expect(signInPage(page)).toBeVisible();
  const ada = await server.signUp('Ada');
  expect((await ada.get(`/diary/${new Date().toLocaleDateString('sv')}`)).items).toHaveLength(1);
});

test('a sign-in page whose code the server no longer has can be tried again', async ({ open }) => {
  const app = await open('web', { account: 'Ada' });
  const { page } = app;
  await page.route(/LoginPage/, (route) => route.fulfill({ status: 404 }));
  // The reload drops the code that the page already had, so the 404 is really met.
  await app.reload();
  await signOut(page);
  await expect(button(page, 'Retry')).toBeVisible();
  await page.unroute(/LoginPage/);
  await button(page, 'Retry').click();
  await expect(signInPage(page)).toBeVisible();
});

test('people are told when their session has been ended elsewhere', async ({ open, server }) => {
  const password = 'Correct horse 1';
  await server.anybody.post('/auth/register', { username: 'Ada', password });
  const { page } = await open('web');
  await page.getByLabel('Username').fill('Ada');
  await page.getByLabel('Password', { exact: true }).fill(password);
  await button(page, 'Sign In').click();
  await expect(page.getByRole('heading', { name: 'Diary' })).toBeVisible();
  await page.context().clearCookies();
  // Only the hash changes, so the app keeps running and has to learn from the server that the
  // session is gone.
  await page.goto(`${server.url}/#/foods`);
  await expect(signInPage(page)).toBeVisible();
});
