/*
 * Follows a server from one person without an account to a household with several, and back. The
 * tests work through the settings pages, and check the result on the page, in the letters that
 * `server.mail` received, or in the requests that `server.faults` recorded. The same
 * `server.faults` also makes chosen requests fail, to show what the page does then. The helpers
 * take the page as an argument because the invitation test has two people with a page each.
 */
import type { Page } from '@playwright/test';
import type { App } from './apps';
import { expect, test } from './journey';
import type { TestServer } from './server';

const PASSWORD = 'Correct horse 1';

/**
 * The name must match exactly, or "Save" would also find "Saved" and "Send" would find "Send
 * Test".
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const field = (page: Page, name: string) => page.getByLabel(name, { exact: true });
const porridge = (page: Page) => page.getByText('Porridge');
/**
 * Changing only the hash moves within the running app without loading it again.
 */
const go = (page: Page, path: string) => page.evaluate((hash) => void (location.hash = hash), path);

/**
 * Swedish writes a date as 2026-03-05, and this uses the local day, where `toISOString` would give
 * the day in UTC.
 */
const today = () => new Date().toLocaleDateString('sv');
const day = () => ({
  date: today(),
  items: [{ uuid: 'porridge', meal: 0, name: 'Porridge', nutrition: { calories: 300 } }],
});

async function switchOn(page: Page) {
  await go(page, '/settings/users');
  await page.getByText('Enable User Management').click();
  await field(page, 'Username *').fill('Ada');
  await field(page, 'Password *').fill(PASSWORD);
  await field(page, 'Confirm *').fill(PASSWORD);
  await button(page, 'Enable & Create Admin').click();
  await expect(page.getByText('Disable User Management')).toBeVisible();
}
async function switchOff(page: Page) {
  await page.getByText('Disable User Management').click();
  const question = page.getByRole('alertdialog');
  await expect(question).toBeVisible();
  await question.getByRole('button', { name: 'Disable & delete all' }).click();
  await expect(page.getByText('Enable User Management')).toBeVisible();
}
/** Expects that the server accepts a change from this page. */
async function expectWritesTaken(page: Page, server: TestServer) {
  // Only requests after this point count, so an earlier PUT that went well can't satisfy the
  // check.
  const before = server.faults.requests.length;
  await go(page, '/settings/diary');
  await page.getByRole('switch').first().click();
  const answers = () =>
    server.faults.requests
      .slice(before)
      .flatMap(({ method, status }) => (method === 'PUT' ? [status] : []));
  await expect.poll(answers).toContain(200);
  // A change that is refused first and accepted at a second try would also give a 200, so a 403 in
  // between must fail the test.
  expect(answers()).not.toContain(403);
}

for (const way of ['web', 'phone with server'] as const)
  test(`one person’s server can get accounts for a household and give them up again (${way})`, async ({
    open,
    server,
  }) => {
    test.slow();
    const app: App = await open(way, { days: [day()], settings: { energyUnit: 'kJ' } });
    const { page } = app;
    await expect(porridge(page)).toBeVisible();
    await switchOn(page);
    await app.reload();
    await expect(page.getByText('Disable User Management')).toBeVisible();
    await go(page, '/');
    await expect(porridge(page)).toBeVisible();
    // 300 kcal × 4.184 is 1255.2, shown as 1,255 kJ. This proves that the chosen unit came along
    // to the new account, and not just the diary.
    await expect(page.getByText(/1,255 kJ/).first()).toBeVisible();
    await go(page, '/settings/users');
    await switchOff(page);
    await go(page, '/');
    await expect(porridge(page)).toBeVisible();
    await expect(page.getByText(/1,255 kJ/).first()).toBeVisible();
    // Asked without signing in: the day belongs to the person without an account again.
    expect(await server.anybody.get(`/diary/${today()}`)).toMatchObject({ items: day().items });
  });

test('people can be invited by mail, and can reset their password by mail @chromium', async ({
  open,
  server,
  browser,
}) => {
  test.slow();
  // Nobody trusts the certificate of this mail server.
  process.env.NODE_TLS_REJECT_UNAUTHORIZED = '0';
  await server.signUp('Ada');
  const { page } = await open('web', { account: 'Ada' });
  await go(page, '/settings/email');
  await field(page, 'SMTP Host').fill('127.0.0.1');
  await field(page, 'Port').fill(String(server.mail.port));
  await page.getByRole('switch').click();
  await field(page, 'From Address').fill('food@example.org');
  await button(page, 'Save').click();
  await expect(button(page, 'Saved')).toBeVisible();
  await button(page, 'Send Test').click();
  await field(page, 'Where should we send the test?').fill('ada@example.org');
  await button(page, 'Send').click();
  await expect(page.getByText('Last Test Sent')).toBeVisible();
  // The match also fixes the number of letters. From here on their order matters: 0 is this test,
  // 1 the invitation and 2 the password reset.
  expect(server.mail.letters).toMatchObject([{ to: ['ada@example.org'], encrypted: true }]);

  await go(page, '/settings/users');
  await field(page, 'Email (Optional)').fill('cleo@example.org');
  await button(page, 'Send Invite').click();
  await expect(page.getByText('Pending Invites')).toBeVisible();

  const linkIn = (place: number) => /http\S+/.exec(server.mail.letters[place]!.text)![0];
  // A context of her own keeps Cleo's cookies apart from Ada's session.
  const cleo = await (await browser.newContext()).newPage();
  await cleo.goto(linkIn(1));
  await expect(cleo.getByText('You were invited as cleo@example.org.')).toBeVisible();
  await field(cleo, 'Username *').fill('Cleo');
  // This password has no uppercase letter. After the refusal the same form must still work with a
  // better one.
  await field(cleo, 'Password *').fill('porridge');
  await field(cleo, 'Confirm password *').fill('porridge');
  await button(cleo, 'Create account').click();
  await expect(cleo.getByText('Password must include an uppercase letter')).toBeVisible();
  await field(cleo, 'Password *').fill(PASSWORD);
  await field(cleo, 'Confirm password *').fill(PASSWORD);
  await button(cleo, 'Create account').click();
  await expect(cleo.getByText('Account created!')).toBeVisible();
  await expect(cleo.getByRole('heading', { name: 'Diary' })).toBeVisible();
  await expectWritesTaken(cleo, server);

  // The session is in a cookie, so this signs Cleo out.
  await cleo.context().clearCookies();
  await cleo.reload();
  await button(cleo, 'Forgot Password?').click();
  await field(cleo, 'Email address').fill('cleo@example.org');
  await button(cleo, 'Send Reset Link').click();
  await expect(cleo.getByText('If an account exists for cleo@example.org')).toBeVisible();
  // The page says the same whether or not the account exists, so only the third letter shows that
  // the request worked.
  await expect.poll(() => server.mail.letters.length).toBe(3);
  // Puts a known entry into the history right before the link, for the step back further down.
  await cleo.goto('about:blank');
  // The server fails for a while, which says nothing about the link, so the page must offer
  // another try. `heal` ends the failure.
  const heal = server.faults.answer('GET /api/auth/validate-token*', 503, {});
  await cleo.goto(linkIn(2));
  await expect(button(cleo, 'Retry')).toBeVisible();
  heal();
  await button(cleo, 'Retry').click();
  await expect(cleo.getByText('Set a new password for Cleo')).toBeVisible();
  await field(cleo, 'New password').fill(`${PASSWORD}!`);
  await field(cleo, 'Confirm password').fill(`${PASSWORD}!`);
  await button(cleo, 'Set New Password').click();
  await expect(cleo.getByRole('heading', { name: 'Diary' })).toBeVisible();
  // The used link is not in the history.
  await cleo.goBack();
  // Going back once reaches the blank page only if the app replaced the link's entry instead of
  // adding one after it.
  await expect(cleo).toHaveURL('about:blank');
  await cleo.goForward();
  await expectWritesTaken(cleo, server);
  await cleo.context().close();
});

test('an administrator can manage other accounts, and refused changes aren’t shown as done', async ({
  open,
  server,
}) => {
  await server.signUp('Ada');
  // This one food is what the question before the deletion counts further down.
  await (await server.signUp('Ben')).post('/foods', { name: 'Beans' });
  const { page } = await open('web', { account: 'Ada' });
  await go(page, '/settings/users');
  const role = page.getByLabel('Role: Ben');
  await role.selectOption('admin');
  await page.waitForTimeout(500);
  // A new role has to be confirmed; cancelling must put the old one back into the list.
  await button(page, 'Cancel').click();
  await expect(role).toHaveValue('user');

  // This failure is never healed, and the test counts on it again when it saves the mail settings
  // at the end.
  server.faults.answer('PUT /api/app-config', 403, { error: 'Not today.' });
  const duration = page.getByLabel('Session Duration');
  await duration.selectOption('8');
  await expect(page.getByText('Not today.')).toBeVisible();
  await expect(duration).toHaveValue('8760');

  await button(page, 'Delete: Ben').click();
  await expect(page.getByText('1 food')).toBeVisible();
  const remove = button(page, 'Delete Permanently');
  await page.getByPlaceholder('Ben').fill('ben');
  // The name has to match in its case, so "ben" is not enough, while the spaces around " Ben " are
  // ignored.
  await expect(remove).toBeDisabled();
  await page.getByPlaceholder('Ben').fill(' Ben ');
  await remove.click();
  await expect(page.getByText('User deleted')).toBeVisible();
  await expect(role).toBeHidden();

  await go(page, '/settings/email');
  await field(page, 'SMTP Host').fill('mail.example.org');
  await button(page, 'Save').click();
  await expect(page.getByText('Not today.').last()).toBeVisible();
  // The button would read "Saved" if the refused change were shown as done.
  await expect(button(page, 'Save')).toBeVisible();
});
