/*
 * Plays through syncing on real screens, with a phone that has its own database and a server whose
 * connection and speed the tests control. The first test changes one day on two devices while one
 * is offline, then compares both screens, the server's records and the phone's tables. The second
 * makes the server hang and measures whether logging food still feels immediate.
 */
import type { Page } from '@playwright/test';
import { localDateStr } from '@/domain/dates';
import type { DiaryDay, DiaryItem, Food } from '@/domain/records';
import { expect, test } from './journey';

const today = localDateStr(new Date());
const bun: DiaryItem = { uuid: 'bun', meal: 0, name: 'Bun', nutrition: { calories: 240 } };
const morning = { days: [{ date: today, items: [bun] }], account: 'ann' };

const meal = (page: Page, name: string) => page.getByRole('region', { name, exact: true });
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });

test('lunch is logged on a phone without a connection and breakfast deleted on a laptop: both show the same day @chromium', async ({
  open,
  server,
}) => {
  const phone = await open('phone with server', morning);
  const laptop = await open('web', { account: 'ann' });
  for (const { page } of [phone, laptop])
    await expect(meal(page, 'Breakfast')).toContainText('Bun');

  await phone.goOffline();
  await button(phone.page, 'Add food to Lunch').first().click();
  await button(phone.page, 'Add New').click();
  await expect(phone.page.getByLabel('Name *')).toBeFocused();
  // The keyboard types into whatever has the focus, which is why the name field is checked first.
  // The Enter after each value moves on to the next field, so the order counts.
  for (const value of ['Soup', '300', '180']) await phone.page.keyboard.type(`${value}\n`);
  await button(phone.page, 'Save').click();
  await expect(meal(phone.page, 'Lunch')).toContainText(/Soup.*180/s);

  await button(laptop.page, 'Actions for Bun').click();
  await button(laptop.page, 'Delete').click();
  await button(laptop.page, 'Remove').click();
  // The deletion has to be done before the phone reconnects, so that the phone comes back with an
  // outdated breakfast.
  await expect(meal(laptop.page, 'Breakfast')).not.toContainText('Bun');

  await phone.goOnline();
  await expect(meal(phone.page, 'Breakfast')).not.toContainText('Bun');
  await expect(meal(phone.page, 'Lunch')).toContainText(/Soup.*180/s);
  await laptop.reload();
  await expect(meal(laptop.page, 'Breakfast')).not.toContainText('Bun');
  await expect(meal(laptop.page, 'Lunch')).toContainText(/Soup.*180/s);
  await laptop.close();
  const ann = await server.signUp('ann');
  const foods: Food[] = await ann.get('/foods');
  const { items }: DiaryDay = await ann.get(`/diary/${today}`);
  // The food was created offline, so its entry must have received the id that the server gave the
  // food. The array has to match in length, too, which proves that the bun is gone.
  expect(items).toMatchObject([{ name: 'Soup', food_server_id: foods[0]!.id }]);

  const waiting = () =>
    ['foods', 'diary', 'diary_tombstones', 'user_settings'].flatMap((table) =>
      phone.query(`SELECT * FROM ${table} WHERE sync_status = 'pending'`),
    );
  // The screens can be right before the phone has noted that everything was sent, hence the
  // polling.
  await expect.poll(waiting).toEqual([]);
  const asked = (path: string) =>
    server.faults.requests.filter((one) => one.path.startsWith(`/api/sync/${path}`)).length;
  // Counted only now that nothing is pending, so that a late push of the changes above isn't taken
  // for a new one.
  const [pulls, pushes] = [asked('pull'), asked('push')];
  phone.resume();
  await expect.poll(() => asked('pull')).toBeGreaterThan(pulls);
  // Coming back to the app fetches news but sends nothing when nothing has changed. The wait for a
  // new pull shows that a sync has really begun.
  expect(asked('push')).toBe(pushes);
});

test('a server that never answers delays nobody', async ({ open, server }) => {
  const phone = await open('phone with server', morning);
  const { page } = phone;
  await expect(meal(page, 'Breakfast')).toContainText('Bun');
  // This stays in force to the end of the test, so the restart below has to do without answers,
  // too.
  server.faults.delay('* /api/*', 60_000);
  await button(page, 'Quick calories for Lunch').click();
  await page.getByRole('dialog').getByLabel('Energy').fill('500');
  const began = Date.now();
  await page.getByRole('dialog').getByRole('button', { name: 'Add', exact: true }).click();
  await expect(meal(page, 'Lunch')).toContainText('500 kcal');
  const count = () =>
    phone.query<{ items: string }>('SELECT items FROM diary WHERE date = ?', today)[0]!.items;
  // Polls every 20 ms, because longer pauses would count towards the time measured here.
  await expect.poll(count, { intervals: [20] }).toContain('500');
  expect(Date.now() - began).toBeLessThan(1500);
  // After the restart, the entry can only come from the phone's own storage.
  await phone.kill();
  await phone.start();
  await expect(meal(page, 'Lunch')).toContainText('500 kcal');
});
