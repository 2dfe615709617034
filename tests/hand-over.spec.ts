/*
 * Follows a phone's data as the phone joins a server, leaves it, or signs out and then reconnects
 * or starts afresh. The steps are taken on the connection screens, and the outcome is checked in
 * up to three places: the page, the phone's own database through `app.query`, and the server
 * through its API or its list of requests. The two tests after signing out share `signedOut`,
 * which ends on the screen where the person chooses how to go on.
 */
import { expect, test, type Open } from './journey';

const PASSWORD = 'Correct horse 1';
const OATS = { name: 'Oats', nutrition: {} };

test('a phone that began without a server moves to one with all its data', async ({
  server,
  open,
}) => {
  // The account is registered with a known password because the test later types it into the form.
  // `laptop` is a second client of the same person, used to look at the server from outside the
  // phone.
  await server.anybody.post('/auth/register', { username: 'Ada', password: PASSWORD });
  const laptop = await server.signUp('Ada');
  await laptop.post('/foods', { name: 'Bread' });
  const app = await open('phone alone', {
    foods: [{ name: 'Oats', nutrition: {} }],
    days: [{ date: '2026-03-05', notes: 'slept well' }],
    settings: { appearance: 'dark', setupComplete: true },
  });
  const { page } = app;
  const button = (name: string | RegExp) => page.getByRole('button', { name });
  // `void` keeps the assigned text from being returned to the test.
  await page.evaluate(() => void (location.hash = '#/settings/serverConnection'));

  async function signIn() {
    // The spaces and the closing slash are deliberate: an address typed this way must still
    // connect.
    await page.getByLabel('Server URL').fill(` ${server.url}/ `);
    await page.getByLabel('Username').fill('Ada');
    await page.getByLabel('Password', { exact: true }).fill(PASSWORD);
    await button('Connect to Server').click();
  }
  await signIn();
  const dialog = page.getByRole('dialog');
  await expect(dialog).toContainText('1 food');
  await expect(dialog).toContainText('1 diary day');
  // Neither the back button nor a tap beside the dialog closes it.
  await app.pressBack();
  await page.mouse.click(5, 5);
  await expect(dialog).toBeVisible();
  await button('Cancel').click();
  await expect(dialog).toBeHidden();
  await expect(page.getByText('All data stored on this device only')).toBeVisible();
  // Bread alone is on the server, so asking and cancelling has uploaded nothing.
  expect(await laptop.get('/foods')).toHaveLength(1);

  await signIn();
  await button(/^Download Server to Phone/).click();
  const question = page.getByRole('alertdialog');
  await expect(question).toContainText('This deletes 1 food and 1 diary day from this phone');
  // Back closes the question but not the dialog beneath it, whose upload button is used next.
  await app.pressBack();
  await expect(question).toBeHidden();
  // Makes the upload fail at the foods. After `heal`, "Continue" has to finish it without storing
  // a food twice, which the counts of two below confirm on both sides.
  const heal = server.faults.refuseTable('foods', 'The pantry is closed.');
  await button(/^Upload Phone to Server/).click();
  await expect(dialog).toContainText('The pantry is closed.');
  heal();
  await button('Continue').click();
  await expect(page.getByText('Connected', { exact: true })).toBeVisible();
  await expect(page.locator('html')).toHaveAttribute('data-theme', 'dark');

  await expect.poll(() => app.query('SELECT name FROM foods').length).toBe(2);
  await page.evaluate(() => void (location.hash = '#/foods'));
  await expect(page.getByText('Oats')).toBeVisible();
  await expect(page.getByText('Bread')).toBeVisible();
  await expect.poll(async () => (await laptop.get('/foods')).length).toBe(2);
  expect(await laptop.get('/diary/2026-03-05')).toMatchObject({ notes: 'slept well' });
});

test('a phone that leaves its server keeps its data and its settings', async ({ open, server }) => {
  const app = await open('phone with server', {
    account: 'ada',
    settings: { energyUnit: 'kJ', mealNames: ['Frühstück', 'Mittag'], setupComplete: true },
  });
  const { page } = app;
  const button = (name: string) =>
    page.getByRole('main').getByRole('button', { name, exact: true });
  await expect(page.getByText('Frühstück')).toBeVisible();
  await page.evaluate(() => void (location.hash = '#/settings/serverConnection'));
  // The first sync of a new phone takes some seconds.
  await button('Sync now').click({ timeout: 30_000 });
  await app.goOffline();
  await expect(page.getByText('Server unavailable', { exact: true })).toBeVisible();
  await button('Retry').click();
  await app.goOnline();
  await expect(page.getByText('Connected', { exact: true })).toBeVisible();

  // A sync still running could send something after the mark in `heard` and be mistaken for a
  // result of disconnecting.
  await expect(button('Sync now')).toBeEnabled();
  const heard = server.faults.requests.length;
  await button('Disconnect & Use Locally').click();
  await expect(page.getByText('All data stored on this device only')).toBeVisible();
  await page.evaluate(() => void (location.hash = '#/'));
  await expect(page.getByText('Frühstück')).toBeVisible();
  await expect(page.getByText('kJ').first()).toBeVisible();
  // Reads are tolerated, but leaving must change nothing on the server.
  const told = server.faults.requests.slice(heard).filter(({ method }) => method !== 'GET');
  expect(told).toEqual([]);
});

/** A phone with one food of its server, where nobody is signed in any more. */
async function signedOut(open: Open) {
  const app = await open('phone with server', { account: 'Ada', foods: [OATS] });
  const { page } = app;
  await page.evaluate(() => void (location.hash = '#/foods'));
  // The food comes from the server, so seeing it means that the phone now holds a copy.
  await expect(page.getByText('Oats')).toBeVisible({ timeout: 30_000 });
  await page.evaluate(() => void (location.hash = '#/settings/serverConnection'));
  // The wait begins before the click, as the page could otherwise load again before anyone
  // listens.
  const left = page.waitForEvent('load');
  await page.getByRole('main').getByRole('button', { name: 'Log Out' }).click();
  await left;
  await page.getByRole('button', { name: 'Change Server or Use Locally' }).click();
  return app;
}

test('after signing out, a phone’s copy opens again at its server’s new address', async ({
  open,
  server,
}) => {
  // Must come before `signedOut`, so that the account has the password that is typed in later.
  await server.anybody.post('/auth/register', { username: 'Ada', password: PASSWORD });
  const { page } = await signedOut(open);
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
  await button('Back').click();
  await button('Change Server or Use Locally').click();
  await button(/^Connect to Server/).click();
  const address = page.getByLabel('Server URL');
  await expect(address).toHaveValue(server.url);
  // The same server under another host name stands for a move: the address differs but the data is
  // the same.
  await address.fill(server.url.replace('localhost', '127.0.0.1'));
  await button('Next').click();
  await page.getByLabel('Username').fill('Ada');
  await page.getByLabel('Password', { exact: true }).fill(PASSWORD);
  const pulls = server.faults.requests.length;
  await button('Sign In').click();
  await expect(page.getByText('Connected', { exact: true })).toBeVisible();
  await page.evaluate(() => void (location.hash = '#/foods'));
  await expect(page.getByText('Oats')).toBeVisible();
  // A request since 1970 would fetch everything from the beginning. Finding none shows that the
  // phone went on from the copy it had.
  const since = server.faults.requests.slice(pulls).filter(({ path }) => /since=1970/.test(path));
  expect(since).toEqual([]);
});

test('after signing out, a phone can start afresh without its server', async ({ open }) => {
  const app = await signedOut(open);
  const { page } = app;
  const question = page.getByRole('alertdialog');
  await page.getByRole('button', { name: /^Use Locally/ }).click();
  await expect(question).toContainText('This deletes 1 food from it');
  await app.pressBack();
  await expect(question).toBeHidden();
  // Closing the question with the back button must leave the food in the database.
  expect(app.query('SELECT name FROM foods')).toHaveLength(1);
  await page.getByRole('button', { name: /^Use Locally/ }).click();
  await question.getByRole('button', { name: 'Delete All Data' }).click();
  // `app.query` looks once and doesn't retry, so the welcome screen is awaited before the table is
  // expected to be empty.
  await expect(page.getByRole('heading', { name: 'Welcome' })).toBeVisible();
  expect(app.query('SELECT name FROM foods')).toEqual([]);
});
