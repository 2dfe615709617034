/*
 * Checks what reaches beyond a single account: API tokens, webhooks and shared foods. Each test
 * works in the settings pages and then looks from the other side, as a program with the token, as
 * the receiver of the webhook or as another member. Refusals and lost answers are staged through
 * the server's faults, and each expected outcome is checked where it takes effect as well as on
 * the page.
 */
import type { Page } from '@playwright/test';
import { localDateStr } from '@/domain/dates';
import { WEBHOOK_SECRET } from '../dev/services/receiver';
import { Client } from './support/serve';
import { expect, test } from './journey';

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
/**
 * Looks inside the question, because the page behind it can have a button with the same name, as
 * with Revoke.
 */
const confirm = (page: Page, name: string) =>
  page.getByRole('alertdialog').getByRole('button', { name, exact: true }).click();
const openSection = (page: Page, name: string) =>
  page.evaluate((section) => void (location.hash = `#/settings/${section}`), name);

test('a token for another program can be made and revoked', async ({ server, open }) => {
  const { page } = await open('web', { account: 'Ada' });
  await openSection(page, 'apiTokens');
  await button(page, 'New Token').click();
  // The first try has no name and must be refused with the form left open. The blanks around the
  // name entered next are on purpose.
  await button(page, 'Create Token').click();
  await expect(page.getByText('Name is required')).toBeVisible();
  await page.getByLabel('Name *').fill(' Kitchen screen ');
  // Adds to what is already selected: the finished token also lists read:foods, which is what lets
  // it read the foods below.
  await page.getByLabel('read:diary').check();
  await page.getByLabel('Expires After').fill('1.5');
  await button(page, 'Create Token').click();

  // Has to be read now: once the dialog is confirmed, the page doesn't show the token again.
  const token = (await page.locator('code', { hasText: 'zvt_' }).textContent())!;
  const program = new Client(server.url, { Authorization: `Bearer ${token}` });
  expect((await program.get('/v1/foods')).items).toEqual([]);
  await button(page, "I've saved it").click();
  await expect(page.getByText(token)).toBeHidden();
  await expect(page.getByText(/^scopes: read:foods, read:diary · .* · expires \w+/)).toBeVisible();
  // Searches the document and everything in the local storage, since a hidden token could still be
  // left in either.
  const left = () => document.documentElement.outerHTML + JSON.stringify({ ...localStorage });
  expect(await page.evaluate(left)).not.toContain(token);

  await button(page, 'Revoke').click();
  await confirm(page, 'Revoke');
  await expect(page.getByText('No tokens yet')).toBeVisible();
  // The same client succeeded above, so the 401 is due to the revocation. send is used because the
  // status is of interest here.
  expect((await program.send('GET', '/v1/foods')).status).toBe(401);
});

test('a webhook is called once for an entry, even if the phone sends it twice', async ({
  server,
  open,
}) => {
  process.env.WEBHOOKS_ENABLED = '1';
  const app = await open('phone with server', { account: 'Ada' });
  const { page } = app;
  // The receiver lives on the same origin as the releases service, under its own path.
  const receiver = `${new URL(server.services.releases).origin}/receiver`;
  await openSection(page, 'webhooks');
  await button(page, 'New Webhook').click();
  await page.getByLabel('Target URL *').fill(`${receiver}/open`);
  await page.getByLabel('Secret (Optional)').fill(WEBHOOK_SECRET);
  await button(page, 'Create Webhook').click();
  await button(page, "I've saved it").click();
  await page.getByRole('button', { name: 'Send a test event' }).click();
  await expect(page.getByText('Test event delivered')).toBeVisible();
  await expect(page.getByText('last delivery just now delivered')).toBeVisible();

  // The entry is put into the phone while the app is closed, so the app finds it on starting, as
  // something still to be sent.
  await app.kill();
  const apple = { uuid: 'apple', meal: 1, name: 'Apple', nutrition: { calories: 50 } };
  app.fill({ days: [{ date: localDateStr(new Date()), items: [apple] }] });
  // Loses the answer to one push. The phone can't tell whether the entry arrived and has to send
  // it again.
  server.faults.loseAnswer('POST /api/sync/push', 1);
  await app.start();
  const pushes = () =>
    server.faults.requests.filter(({ path }) => path.startsWith('/api/sync/push'));
  // Tells the app that the network is back, so it doesn't wait for its own next attempt. The poll
  // below repeats this each time before it counts.
  const findNetwork = () => page.evaluate(() => dispatchEvent(new Event('online')));
  // More than one push means that the repeat has really happened; before that, a single message
  // would prove nothing.
  await expect.poll(async () => (await findNetwork(), pushes().length)).toBeGreaterThan(1);
  // Skips the first message, which is the test event sent above.
  const heard = async () => (await (await fetch(`${receiver}/messages`)).json()).slice(1);
  // The list has to hold exactly one message for the two pushes. Meal 1 is the second meal, Lunch.
  await expect.poll(heard).toMatchObject([{ type: 'meal.logged', data: { meal_name: 'Lunch' } }]);

  // The restart left the settings, so the section is opened again.
  await openSection(page, 'webhooks');
  await page.getByRole('switch', { name: 'Enabled' }).click();
  await expect(page.getByRole('switch', { name: 'Enabled' })).not.toBeChecked();
  await page.getByRole('button', { name: 'Delete webhook' }).click();
  await confirm(page, 'Delete');
  await expect(page.getByText('No webhooks yet')).toBeVisible();
});

test('a member can share foods with a single person, if the server allows sharing', async ({
  server,
  open,
}) => {
  // The members are awaited one after another, so Ada is always the first to sign up. She is the
  // one who can change sharing for the whole server below.
  const [ada, ben, cleo] = [
    await server.signUp('Ada'),
    await server.signUp('Ben'),
    await server.signUp('Cleo'),
  ];
  // Exists before any sharing is chosen, so it depends on "Apply to Existing Items" to reach Ben.
  await cleo.post('/foods', { name: 'Oats' });
  const { page } = await open('web', { account: 'Cleo' });
  const heal = server.faults.answer('GET /api/app-config/sharing', 503, { error: 'Not now' });
  await openSection(page, 'sharing');
  await expect(page.getByRole('alert')).toContainText('Not now');
  // Ends the fault, so that Retry gets the real answer. The switch for the whole server must then
  // stay hidden from Cleo.
  heal();
  await button(page, 'Retry').click();
  await expect(page.getByText('Enable Food Sharing')).toBeHidden();
  await page.getByRole('combobox', { name: /^Foods/ }).selectOption('Specific People');
  await button(page, 'Ben').click();
  await button(page, 'Apply to Existing Items').click();
  await expect(page.getByText('Sharing updated')).toBeVisible();
  // Asks for foods shared by others. Ben gets the oats and Ada doesn't, although she runs the
  // sharing: a food for one person stays with that person.
  expect(await ben.get('/foods?group=1')).toMatchObject([{ name: 'Oats' }]);
  expect(await ada.get('/foods?group=1')).toEqual([]);
  await page.reload();
  await expect(button(page, 'Ben')).toHaveAttribute('aria-pressed', 'true');

  const { page: admin } = await open('phone with server', { account: 'Ada' });
  await openSection(admin, 'sharing');
  await expect(admin.getByRole('combobox', { name: /^Foods/ })).toHaveValue('private');
  const toggle = admin.getByRole('switch', { name: /^Enable Food Sharing/ });
  // The refused change must not leave the switch showing what the server didn't accept, so it has
  // to be on again after the message.
  const allow = server.faults.answer('PUT /api/app-config', 403, { error: 'Not today' });
  await toggle.click();
  await expect(admin.getByText('Not today')).toBeVisible();
  await expect(toggle).toBeChecked();
  allow();
  await toggle.click();
  await expect(admin.getByText('Bulk Share')).toBeHidden();
  // Cleo's choice is unchanged, but turning sharing off for the server takes the oats away from
  // Ben too.
  await expect.poll(() => ben.get('/foods?group=1')).toEqual([]);
});
