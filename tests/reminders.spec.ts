/*
 * Checks who delivers reminders in two setups. A phone without a server plans them ahead itself,
 * so the test counts what is pending and lets a simulated clock run while the app is closed. A
 * browser hands its choices to the server, so the test reads the settings there, and then blocks
 * notifications to see what the page says.
 */
import type { Page } from '@playwright/test';
import { addDays, localDateStr } from '@/domain/dates';
import { expect, test } from './journey';

const turn = (page: Page, name: string) => page.getByText(name, { exact: true }).click();
const goToNotifications = (page: Page) =>
  page.evaluate(() => void (location.hash = '/settings/notifications'));

test('a phone without a server reminds its person also in flight mode and while closed', async ({
  open,
}) => {
  const app = await open('phone alone');
  const { page, phone } = app;
  await goToNotifications(page);
  await turn(page, 'Water Reminders');
  const interval = page.getByLabel('Interval');
  await expect(interval).toHaveValue('120');
  await interval.selectOption('Every 3 hours');
  await expect(interval.locator('option:checked')).toHaveText('Every 3 hours');
  await turn(page, 'Meal Log Reminders');
  // Android 14 and later deny exact times until the person allows them.
  const allow = page.getByRole('button', { name: 'Allow exact times' });
  await allow.click();
  await expect(allow).toBeHidden();
  // Tomorrow is a whole day, whereas the number left for today would depend on when the test runs.
  const tomorrow = addDays(localDateStr(new Date()), 1);
  const planned = () =>
    phone.notifications.pending.filter(({ schedule }) =>
      localDateStr(new Date(schedule!.at!)).startsWith(tomorrow),
    );
  // Water and meals together make nine reminders. Planning goes on after the taps, so the count is
  // polled.
  await expect.poll(() => planned().length, { timeout: 15_000 }).toBe(5 + 4);

  await app.goOffline();
  await app.kill();
  // Lets everything up to 07:59 ring and ignores it, so the next call returns only what is due
  // from then until 08:30.
  phone.notifications.ringUntil(new Date(`${tomorrow}T07:59`));
  const morning = phone.notifications.ringUntil(new Date(`${tomorrow}T08:30`));
  // Sorting makes the order of ringing irrelevant when both are due together.
  expect(morning.map(({ title }) => title).sort()).toEqual([
    '🍽️ Breakfast: what did you have?',
    '💧 Time for some water',
  ]);
});

test('a browser says where reminders arrive, and the server knows which ones to send', async ({
  open,
  server,
}) => {
  const { page } = await open('web');
  await goToNotifications(page);
  const note = page.getByText('These reach phones with the app installed, and any device');
  await expect(note).toBeVisible();
  await turn(page, 'Meal Log Reminders');
  await page.getByLabel('Push Service').selectOption('ntfy');
  await page.getByLabel('Topic', { exact: true }).fill('food');
  // The note goes away once a push service with a topic is set up.
  await expect(note).toBeHidden();
  await expect
    .poll(() => server.anybody.get('/settings'), { timeout: 15_000 })
    .toMatchObject({
      ntfyTopic: 'food',
      timezone: await page.evaluate(() => new Intl.DateTimeFormat().resolvedOptions().timeZone),
      reminders: { notifMealReminders: true },
    });

  // Such a script runs only when a page loads, so the block takes effect with the reload below.
  await page.addInitScript(() =>
    Object.defineProperty(Notification, 'permission', { value: 'denied' }),
  );
  await page.reload();
  await expect(
    page.getByText('Notifications from this page are blocked in this browser'),
  ).toBeVisible();
  // The block belongs to this browser, so it must not turn off the person's choice.
  await expect(page.getByRole('switch', { name: 'Device Notifications' })).toBeChecked();
});
