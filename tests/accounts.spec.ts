/*
 * Plays through signing up, in and out against a test server, in browser tabs and on phones that
 * can be killed and started again. The helpers make accounts and work the forms, and each test
 * then checks what the page shows, what the server stores or which requests reached it. Faults set
 * on the server lose, hold or replace answers, and those meant for one step have to be in place
 * before the click that causes the request. Accounts, a provider or data are likewise set up
 * before the page or phone that needs them is opened.
 */
import type { Page } from '@playwright/test';
import type { PhoneApp } from './apps';
import { expect, test } from './journey';
import type { TestServer } from './server';

const PASSWORD = 'Correct horse 1';

/** Makes accounts with a password. `signUp` alone makes them without one. */
async function makeAccounts(server: TestServer, first: string, ...furtherNames: string[]) {
  // The first account is registered without a session. The others are registered through the
  // client of the first, so the order of the names matters.
  await server.anybody.post('/auth/register', { username: first, password: PASSWORD });
  const admin = await server.signUp(first);
  for (const username of furtherNames)
    await admin.post('/auth/register', { username, password: PASSWORD });
}

const signInPage = (page: Page) => page.getByText('Sign in to your account');
const diary = (page: Page) => page.getByRole('heading', { name: 'Diary' });
/**
 * An exact name also has to match in case and length. So "Sign In" doesn't find "Sign In With
 * Kitchen Key", and callers have to write "Sign in with Kitchen Key" for the button on a phone.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const porridge = (page: Page) => page.getByText('Porridge');

/**
 * The Swedish format writes a date as year-month-day, in local time, so the entry lies on the day
 * that the diary opens with. It is a function so that the date is worked out when a test needs it.
 */
const day = () => ({
  date: new Date().toLocaleDateString('sv'),
  items: [{ uuid: 'porridge', meal: 0, name: 'Porridge', nutrition: { calories: 300 } }],
});

/**
 * Doesn't wait for a result, because callers expect different ones: the diary, an error or a
 * question.
 */
async function signIn(page: Page, username: string, password = PASSWORD) {
  await page.getByLabel('Username').fill(username);
  await page.getByLabel('Password', { exact: true }).fill(password);
  await button(page, 'Sign In').click();
}
async function signOut(page: Page) {
  await page.getByRole('button', { name: 'Open menu' }).click();
  await button(page, 'Sign Out').click();
  await expect(signInPage(page)).toBeVisible();
}
/** Signs out on a phone. The page then loads again. */
async function signOutOfPhone(page: Page) {
  // The wait begins before the click, or a quick load could be over before anybody listens. The
  // sign-in page is checked again afterwards, because the first check may have seen the page from
  // before the load.
  const started = page.waitForEvent('load');
  await signOut(page);
  await started;
  await expect(signInPage(page)).toBeVisible();
}

test('people who share a browser each see their own data', async ({ open, server }) => {
  await makeAccounts(server, 'Ada', 'Ben');
  await server.fill({ days: [day()] }, await server.signUp('Ada'));
  await (await server.signUp('Ada')).put('/settings', { key: 'energyUnit', value: 'kJ' });
  const { page } = await open('web');

  await signIn(page, 'Ada', 'wrong');
  await expect(page.getByText('Wrong username or password.')).toBeVisible();
  // The spaces around the name have to be ignored, as Ada's account was made without them.
  await signIn(page, ' Ada ');
  await expect(porridge(page)).toBeVisible();
  // The entry has 300 kcal, and 300 × 4.184 = 1,255.2, so this shows that both Ada's diary and her
  // unit have arrived.
  await expect(page.getByText(/1,255 kJ/).first()).toBeVisible();
  // A second tab of the same context shares cookies and storage, so it shows Ada's diary without a
  // sign-in of its own.
  const other = await page.context().newPage();
  await other.goto(page.url());
  await expect(porridge(other)).toBeVisible();

  await signOut(page);
  await expect(signInPage(other)).toBeVisible();
  await signIn(page, 'Ben');
  // Only one tab was used to sign out and in, and neither was reloaded. Both have to follow, and
  // nothing of Ada's may remain, neither her kJ nor her porridge.
  for (const tab of [page, other]) {
    await expect(diary(tab)).toBeVisible();
    await expect(tab.getByText('kcal').first()).toBeVisible();
    await expect(porridge(tab)).toBeHidden();
  }
});

test('whoever signs in on a broken line can sign out again', async ({ open, server }) => {
  await makeAccounts(server, 'Ada');
  const { page } = await open('web');
  // The sign-in itself gets its answer, but the question of who is signed in doesn't. This lasts
  // until the faults are cleared, so the sign-out has to work without that answer too.
  server.faults.loseAnswer('GET /api/auth/me');
  await signIn(page, 'Ada');
  await expect(diary(page)).toBeVisible();
  await signOut(page);
  server.faults.clear();
  await page.reload();
  await expect(signInPage(page)).toBeVisible();
});

test('a sign-out counts even if the server didn’t get it', async ({ open, server }) => {
  await offerKitchenKey(server);
  const { page } = await open('web', { account: 'Ada' });
  const heal = server.faults.answer('POST /api/auth/logout', 503, {});
  // Holds back the server's status until the check below is done, so the provider's button can't
  // owe its place to a new answer.
  const release = server.faults.hold('GET /api/auth/status');
  await signOut(page);
  // If this button came only with the next answer, the form would move away below a finger.
  await expect(button(page, 'Sign In With Kitchen Key')).toBeVisible();
  release();
  await page.reload();
  await expect(signInPage(page)).toBeVisible();
  // The failed logout has left its cookie behind. The page shows the form all the same, even after
  // loading again, so the sign-out can't depend on the cookie being gone.
  expect(await page.context().cookies()).toHaveLength(1);
  heal();
  await page.reload();
  await expect(signInPage(page)).toBeVisible();
  // With the server answering again, loading the page is enough to finish the sign-out, and the
  // cookie goes.
  expect(await page.context().cookies()).toEqual([]);
});

for (const way of ['web', 'phone with server'] as const)
  test(`a server error doesn’t sign anybody out (${way})`, async ({ open, server }) => {
    const app = await open(way, { account: 'Ada' });
    const menu = button(app.page, 'Open menu');
    await expect(menu).toBeVisible();
    // Fails requests such as /api/auth/me and /api/auth/status. The body even says that no session
    // is active, but with status 503 that must not count as a sign-out.
    server.faults.answer('GET /api/auth/:what', 503, { error: 'Not now', active: false });
    await app.reload();
    await menu.click();
    await expect(app.page.getByRole('dialog')).toContainText('Ada');
    await expect(button(app.page, 'Sign Out')).toBeVisible();
  });

test('a change that is being sent isn’t undone by an older answer', async ({ open, server }) => {
  await (await server.signUp('Ada')).put('/settings', { key: 'energyUnit', value: 'kcal' });
  const { page } = await open('web', { account: 'Ada' });
  // Waits for the time zone that the app sends by itself after opening. Otherwise that write could
  // fall among those counted below.
  await expect
    .poll(() => JSON.stringify(server.faults.requests.map(({ body }) => body)))
    .toContain('"timezone"');
  const before = server.faults.requests.length;
  const writes = () =>
    server.faults.requests
      .slice(before)
      .flatMap(({ method, body }) => (method === 'PUT' ? [body] : []));
  // Holds one answer with the settings. The wait below makes sure that its request reached the
  // server before the unit changes, which makes the answer the older one.
  const release = server.faults.hold('GET /api/settings', 1);
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await expect
    .poll(() => server.faults.requests.slice(before).map(({ path }) => path))
    .toContain('/api/settings');

  // Changes the unit as stored on this device and announces it with the event, without going
  // through the settings page. Stored values are JSON, hence the quotes within the string.
  const unit = await page.evaluate(async () => {
    const user = localStorage.getItem('hv:userId');
    localStorage.setItem(`hv_u${user}_energyUnit`, '"kJ"');
    dispatchEvent(new CustomEvent('hv:setting', { detail: { key: 'energyUnit' } }));
    return `hv_u${user}_energyUnit`;
  });
  await expect.poll(writes).toEqual([{ key: 'energyUnit', value: 'kJ' }]);
  release();
  // Leaves the late answer time to do its damage. Polling would prove nothing here, because the
  // value is already right before the answer arrives.
  await page.waitForTimeout(500);
  expect(await page.evaluate((key) => localStorage.getItem(key), unit)).toBe('"kJ"');
  expect((await (await server.signUp('Ada')).get('/settings')).energyUnit).toBe('kJ');
  // Still a single write: the old unit wasn't sent back, and the new one wasn't sent twice.
  expect(writes()).toEqual([{ key: 'energyUnit', value: 'kJ' }]);
});

test('a new phone asks how it will be used', async ({ open }) => {
  const { page } = await open('new phone');
  await page.getByText('Use Locally').click();
  await button(page, "I'll do this later").click();
  await button(page, 'Skip for Now').click();
  await expect(diary(page)).toBeVisible();
  await page.reload();
  await expect(diary(page)).toBeVisible();
});

test('a new phone finds its server, and its person stays signed in', async ({ open, server }) => {
  await makeAccounts(server, 'Ada');
  const app = await open('new phone');
  const { page } = app;
  await page.getByText('Connect to Server').click();
  await button(page, 'Next').click();
  await expect(page.getByText('Enter your server URL')).toBeVisible();
  const address = page.getByLabel('Server URL');
  // Nothing is expected to listen on this port, so the app has to name the address it can't reach
  // and let the person correct it.
  await address.fill('http://127.0.0.1:9');
  await button(page, 'Next').click();
  await expect(page.getByText('Can’t reach 127.0.0.1:9.')).toBeVisible();
  // Leaves out the protocol, as people do when they type an address. The app has to find the
  // server anyway.
  await address.fill(server.url.replace('http://', ''));
  await button(page, 'Next').click();
  await expect(page.getByLabel('Username')).toBeFocused();
  await signIn(page, 'Ada', 'wrong');
  await expect(page.getByText('Wrong username or password.')).toBeVisible();
  await signIn(page, 'Ada');
  await expect(diary(page)).toBeVisible();

  await app.kill();
  await app.start();
  await button(page, 'Open menu').click();
  await expect(page.getByRole('dialog')).toContainText('Ada');
});

test('after signing out without a connection, a phone shows nothing of its last person', async ({
  open,
  server,
}) => {
  const app = await open('phone with server', { account: 'Ada' });
  const { page } = app;
  await app.kill();
  // Puts the entry on the phone while the app isn't running, so the app finds it at its next
  // start.
  app.fill({ days: [day()] });
  await app.start();
  await expect(porridge(page)).toBeVisible();
  await app.goOffline();
  await signOutOfPhone(page);
  const heard = server.faults.requests.length;
  await app.kill();
  await app.start();
  await app.goOffline();
  await expect(signInPage(page)).toBeVisible();
  // Looks only at requests made after the sign-out. With nobody signed in, the phone must not try
  // to sync.
  const since = server.faults.requests.slice(heard).map(({ path }) => path);
  expect(since.filter((path) => path.startsWith('/api/sync'))).toEqual([]);
});

test('unsent changes on a phone wait for their owner, until somebody gives them up', async ({
  open,
  server,
}) => {
  await makeAccounts(server, 'Ada', 'Ben');
  // Every push fails, so Ada's entry stays unsent, and that is what makes the app ask when Ben
  // signs in.
  server.faults.answer('POST /api/sync/push', 503, {});
  const app = await open('phone with server', { account: 'Ada' });
  const { page } = app;
  await app.kill();
  app.fill({ days: [day()] });
  await app.start();
  await signOutOfPhone(page);

  const question = page.getByRole('alertdialog', { name: 'Another Account' });
  await signIn(page, 'Ben');
  await expect(question).toBeVisible();
  // A question that has just appeared ignores taps for a moment, because they may be meant for what
  // was there before.
  await page.waitForTimeout(500);
  await question.getByRole('button', { name: 'Cancel' }).click();
  await signIn(page, 'Ada');
  await expect(porridge(page)).toBeVisible();
  await signOutOfPhone(page);

  await signIn(page, 'Ben');
  await question.getByRole('button', { name: 'Sign In Anyway' }).click();
  await expect(diary(page)).toBeVisible();
  await expect(porridge(page)).toBeHidden();
  // Looks into the phone's own database: the entry has to be deleted there, not merely hidden from
  // Ben.
  expect(app.query('SELECT * FROM diary')).toEqual([]);
  server.faults.clear();
  await page.reload();
  await expect(diary(page)).toBeVisible();
  // Pushes work again by now. Ada's entry must not have reached the server under Ben's name.
  expect(await (await server.signUp('Ben')).get('/diary')).toEqual([]);
});

test('a phone keeps syncing with a server that has given up its accounts', async ({
  open,
  server,
}) => {
  for (const who of ['Ada', 'Ben']) await server.signUp(who);
  const phones = await Promise.all(
    ['Ada', 'Ben'].map((account) => open('phone with server', { account })),
  );
  for (const { page } of phones) await expect(diary(page)).toBeVisible();
  // Both phones are stopped before the accounts go, so they learn of it only when they start
  // again.
  for (const phone of phones) await phone.kill();
  process.env.RECOVERY_TOKEN = 'found in the cellar';
  await server.anybody.post('/auth/recover', { token: process.env.RECOVERY_TOKEN });

  const [ada, ben] = phones as [PhoneApp, PhoneApp];
  ada.fill({ days: [day()] });
  await ada.start();
  // Each attempt first resumes the app, which gives it a new occasion to sync, and then asks the
  // server without an account.
  const sent = () => (ada.resume(), server.anybody.get('/diary'));
  await expect.poll(sent).toHaveLength(1);
  await ben.start();
  const shown = () => (ben.resume(), porridge(ben.page).isVisible());
  // Without accounts both phones share one diary, so Ben's phone receives the entry that came from
  // Ada's.
  await expect.poll(shown).toBe(true);
});

/** Adds a provider with which everybody can sign in. */
async function offerKitchenKey(server: TestServer) {
  await server.anybody.post('/auth/register', { username: 'Root', password: PASSWORD });
  await fetch(`${server.url}/test/provider`, { method: 'POST' });
}
async function sayWhoYouAre(page: Page, name: string) {
  await page.getByLabel('Name').fill(name);
  await button(page, 'Continue').click();
}

test('signing in with a provider opens the account, on the page that was asked for', async ({
  open,
  server,
}) => {
  await offerKitchenKey(server);
  const { page } = await open('web');
  await page.goto(`${server.url}/#/foods`);
  await button(page, 'Sign In With Kitchen Key').click();
  // Breaks the first request for the callback only. The sign-in has to get over that and still end
  // on the foods page.
  server.faults.breakConnection('GET /api/auth/oidc/callback/:id*', 1);
  await sayWhoYouAre(page, 'Cleo');
  await expect(page.getByText('Signed in', { exact: true })).toBeVisible();
  await expect(page).toHaveURL(/#\/foods$/);
  await page.getByRole('button', { name: 'Open menu' }).click();
  await expect(page.getByRole('dialog')).toContainText('Cleo');
});

test('an error in a link is shown only if the sign-in began in this tab', async ({
  open,
  server,
}) => {
  await offerKitchenKey(server);
  const { page } = await open('web');
  // Encoded twice: a space becomes %20 and then %2520, so a single decoding still leaves %20.
  const reason = encodeURIComponent(encodeURIComponent('Call 555 0100 to unlock your account.'));
  // Going to an address that differs only after the # wouldn't load the page again, so the tab
  // leaves it first.
  await page.goto('about:blank');
  await page.goto(`${server.url}/#/foods?tab=meals&oidc_error=${reason}`);
  // Only the error is taken out of the address. The page and its own parameter stay.
  await expect(page).toHaveURL(/#\/foods\?tab=meals$/);
  await expect(signInPage(page)).toBeVisible();
  await expect(page.getByText(/555 0100/)).toBeHidden();

  // This time the sign-in begins in this tab, so the error that comes back with it is shown.
  await button(page, 'Sign In With Kitchen Key').click();
  await page.getByRole('link', { name: 'Cancel' }).click();
  await expect(page.getByText('The sign-in with Kitchen Key was canceled.')).toBeVisible();
  await expect(page).toHaveURL(/#\/foods\?tab=meals$/);
});

test('after giving up on the provider’s page, a new phone asks again how it will be used', async ({
  open,
  server,
}) => {
  await offerKitchenKey(server);
  const app = await open('new phone');
  const { page } = app;
  await page.getByText('Connect to Server').click();
  await page.getByLabel('Server URL').fill(server.url);
  await button(page, 'Next').click();
  const opened = page.context().waitForEvent('page');
  await button(page, 'Sign in with Kitchen Key').click();
  const browser = await opened;
  await browser.waitForLoadState();
  // Closes the provider's page without an answer, so the server was entered but nobody has signed
  // in. After a restart the choice has to be open again.
  await browser.close();
  await app.kill();
  await app.start();
  await page.getByText('Use Locally').click();
  await expect(page.getByRole('heading', { name: 'Welcome to Zelvora' })).toBeVisible();
});

/** The provider's page opens over the app, and a link leads back. */
async function chooseElsewhere(app: PhoneApp) {
  const { page } = app;
  const opened = page.context().waitForEvent('page');
  await button(page, 'Sign in with Kitchen Key').click();
  const browser = await opened;
  // Listens before the form is sent, since the answer could otherwise be missed. Its Location
  // header holds the link back, which the test hands to the app itself.
  const returned = browser.waitForResponse((answer) => answer.url().includes('/oidc/callback/'));
  await sayWhoYouAre(browser, 'Cleo');
  app.openLink((await (await returned).headerValue('location'))!);
}

test('a new phone can be connected by signing in with a provider', async ({ open, server }) => {
  await offerKitchenKey(server);
  const app = await open('new phone');
  const { page } = app;
  await page.getByText('Connect to Server').click();
  await page.getByLabel('Server URL').fill(server.url);
  await button(page, 'Next').click();
  await chooseElsewhere(app);
  await expect(diary(page)).toBeVisible();

  await app.kill();
  await app.start();
  await page.getByRole('button', { name: 'Open menu' }).click();
  await expect(page.getByRole('dialog')).toContainText('Cleo');
  const asked = () => server.faults.requests.map(({ path }) => path.split('?')[0]);
  await expect.poll(asked).toContain('/api/settings');
});

test('a phone without a server takes its data along when it signs in with a provider', async ({
  open,
  server,
}) => {
  await offerKitchenKey(server);
  const app = await open('phone alone', { foods: [{ name: 'Oats', nutrition: {} }] });
  const { page } = app;
  await page.evaluate(() => void (location.hash = '#/settings/serverConnection'));
  // Types the address key by key, so the app also sees every unfinished address on the way, which
  // filling the field at once would skip.
  await page.getByLabel('Server URL').pressSequentially(server.url);
  await page.getByLabel('Username').focus();
  server.faults.loseAnswer('GET /api/auth/me', 1);
  await chooseElsewhere(app);
  await page.getByRole('button', { name: /^Merge Both/ }).click();
  await button(page, 'Continue').click();
  await expect(page.getByText('Connected', { exact: true })).toBeVisible();
  const cleo = await server.signUp('Cleo');
  // The food existed only on the phone, so finding it in Cleo's account shows that merging has
  // sent it.
  expect(await cleo.get('/foods')).toMatchObject([{ name: 'Oats' }]);
});

test('an empty server gets everything back from the phone of the same person', async ({
  open,
  server,
}) => {
  await makeAccounts(server, 'Ada');
  const ada = await server.signUp('Ada');
  await ada.put('/settings', { key: 'energyUnit', value: 'kJ' });
  const phone = await open('phone with server', { account: 'Ada', days: [day()] });
  const { page } = phone;
  // Checks a diary entry and a setting, because both have to survive on the phone and return to
  // the server.
  const isWhole = async () => {
    await expect(porridge(page)).toBeVisible();
    await expect(page.getByText(/1,255 kJ/).first()).toBeVisible();
  };
  await isWhole();

  await server.comeBack();
  // The server has no accounts yet, so the phone can't sign in.
  await phone.reload();
  await isWhole();
  await makeAccounts(server, 'Ada');
  await phone.reload();
  await signIn(page, 'Ada');
  await isWhole();
  // Needs a new client, because the earlier one belongs to the account from before the server was
  // emptied. The checks poll, as the phone may still be sending.
  const there = await server.signUp('Ada');
  await expect.poll(() => there.get('/diary')).toMatchObject([{ items: [{ name: 'Porridge' }] }]);
  await expect.poll(() => there.get('/settings')).toMatchObject({ energyUnit: 'kJ' });
});
