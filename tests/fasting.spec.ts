/*
 * Follows fasts from start to end on the web and on phones, through lost connections, double taps,
 * reminders and fasts begun on another device. Most tests act on the fasting card and then compare
 * it with the server's list, its recorded requests, the phone's database or its planned
 * notifications. Faults imitate a server that fails or stays silent, and comeBack makes the app
 * look again after the server's state has changed.
 */
import type { Locator, Page } from '@playwright/test';
import { localDateStr } from '@/domain/dates';
import { HOUR, MINUTE } from '@/domain/lengths-of-time';
import type { Fast } from '@/domain/records';
import { expect, test, ways } from './journey';

const settings = { fastingEnabled: true };

const card = (page: Page) => page.getByRole('region', { name: 'Fasting', exact: true });
const button = (within: Page | Locator, name: string) =>
  within.getByRole('button', { name, exact: true });
/**
 * Taps a place rather than an element, as a finger does. The position is measured once, so the
 * second tap hits whatever has appeared there in the meantime, such as another button or a dialog.
 * The target has to be in view, because elementFromPoint finds nothing outside the window.
 */
const tapTwice = (target: Locator) =>
  target.evaluate(async (element: HTMLElement) => {
    const { x, y, width, height } = element.getBoundingClientRect();
    const tap = () => {
      const hit = document.elementFromPoint(x + width / 2, y + height / 2) as HTMLElement;
      hit.click();
    };
    tap();
    // The pause runs inside the page, so traffic between test and browser can't stretch it beyond
    // a double tap.
    await new Promise((resolve) => setTimeout(resolve, 150));
    tap();
  });
/** A fasting schedule whose window is open now. */
const due = () => ({
  fastingScheduleEnabled: true,
  fastingScheduleTime: new Date().toTimeString().slice(0, 5),
});
/**
 * Imitates a return to the app, which is its occasion to ask the server again.
 */
const comeBack = (page: Page) =>
  page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
const startOf = (fast: Fast) => Date.parse(fast.start_at);

for (const way of ways)
  test(`a fast can be started, found again and ended without a connection (${way})`, async ({
    open,
    server,
  }) => {
    const app = await open(way, { settings });
    const { page } = app;
    // The app has to be loaded before the connection goes.
    await button(card(page), 'Start').waitFor();
    // A browser without a connection would not even load the page.
    const heal =
      way === 'web' ? server.faults.answer('* /api/*', 503, '<h1>Away</h1>') : () => app.goOnline();
    if (way !== 'web') await app.goOffline();

    await button(card(page), '18:6').click();
    await tapTwice(button(card(page), 'Start'));
    // A count of one shows that the second tap didn't start another fast.
    await expect(page.getByText('Fasting started · goal 18h')).toHaveCount(1);
    await expect(card(page)).toContainText('Fasting · 0h 0m');
    // End Fast may take the place of Start after the first tap. The second one must not press it
    // and open its question.
    await expect(page.getByRole('alertdialog')).toBeHidden();
    // There is still no connection, so the running fast and its goal have to come from the device.
    await app.reload();
    await expect(card(page)).toContainText('Goal: 18h');

    await tapTwice(button(card(page), 'End Fast'));
    // Here the question itself is tapped twice; one message below means that the fast was ended
    // once.
    await tapTwice(button(page.getByRole('alertdialog'), 'End Fast'));
    await expect(page.getByText('Fast ended · 0.0h logged')).toHaveCount(1);
    await expect(card(page)).toContainText('Last fast: 0.0h · ended just now');
    // The plan chosen for the last fast stays selected for the next one.
    await expect(button(card(page), '18:6')).toHaveAttribute('aria-pressed', 'true');

    await heal();
    // A phone alone has no server to compare with.
    if (way === 'phone alone') return;
    // What happened offline arrives some time after the connection is back, hence the polling. One
    // true in the list means one fast, and that one ended.
    await expect
      .poll(async () => (await server.anybody.get('/fasts')).map((fast: Fast) => !!fast.end_at), {
        timeout: 40_000,
      })
      .toEqual([true]);
  });

test('a phone reminds of a fast’s goal at its time, also while closed, and not after the fast has ended', async ({
  open,
}) => {
  const app = await open('phone alone', { settings });
  const { page } = app;
  await button(card(page), 'Start').click();
  await expect(card(page)).toContainText('Fasting · 0h 0m');
  // Reads the row from the phone's own database at each call, so a changed start time is noticed.
  const running = () => app.query<Fast>('SELECT * FROM fasts')[0]!;
  const planned = () => app.phone.notifications.pending.map(({ schedule }) => schedule?.at);
  // No plan was chosen, so the goal is the default 16 hours: a fast begun at 08:00 is due at
  // 00:00. The time is compared as an ISO string.
  const goal = () => [new Date(startOf(running()) + 16 * HOUR).toISOString()];
  await expect.poll(planned).toEqual(goal());
  await app.kill();
  await app.start();
  // Nothing is polled here: the reminder must still be planned after the app was killed and
  // started.
  expect(planned()).toEqual(goal());

  const before = startOf(running());
  const hourAgo = new Date(before - HOUR);
  await button(card(page), 'Edit start time').click();
  // An hour ago can be yesterday: at 00:20 it is 23:20 of the day before. So the date is set as
  // well. The Canadian format gives the year-month-day order that a date field takes.
  await card(page).getByLabel('Date').fill(hourAgo.toLocaleDateString('en-CA'));
  await button(card(page), 'Start Time').click();
  const clock = page.getByRole('dialog', { name: 'Start Time' });
  const hour = clock.getByRole('radiogroup', { name: 'Hour' });
  // Turns 24 hours into the dial's 12: 13 becomes 1, while 0 and 12 both become 12.
  await hour.getByText(String(hourAgo.getHours() % 12 || 12), { exact: true }).click();
  await clock.getByText(hourAgo.getHours() < 12 ? 'AM' : 'PM', { exact: true }).click();
  await button(clock, 'Set Time').click();
  await button(card(page), 'Save').click();
  await expect(page.getByText('Start time updated')).toBeVisible();
  // Rounds down, so an hour and 40 seconds still counts as 1, while a start that didn't move gives
  // 0.
  expect(Math.floor((before - startOf(running())) / HOUR)).toBe(1);
  // goal() is worked out from the changed row, so the old reminder has to be replaced, not joined
  // by a second one.
  await expect.poll(planned).toEqual(goal());

  await button(card(page), 'End Fast').click();
  await button(page.getByRole('alertdialog'), 'End Fast').click();
  await expect.poll(planned).toEqual([]);
});

test('while the server is silent about a fast, the day can be closed and opened again', async ({
  open,
  server,
}) => {
  const { page } = await open('web', {
    settings: { ...settings, diaryShowCompletion: true, mealNames: ['Lunch'] },
    days: [
      {
        date: localDateStr(new Date()),
        items: [{ uuid: 'a', meal: 0, name: 'Soup', nutrition: {} }],
      },
    ],
  });
  // Never released, so the start stays unanswered for the whole test.
  server.faults.hold('POST /api/fasts/*');
  await button(card(page), 'Start').click();
  await expect(button(card(page), 'Start')).toBeDisabled();
  // The mark is held too, so Reopen is tapped while the server hasn't yet confirmed the closing.
  // The page must show each change at once and still end with the day open.
  const marked = server.faults.hold('PUT /api/diary/:date/completion');
  await button(page, 'Mark Day Complete').click();
  // Before that, a tap counts as the second half of a double tap.
  await page.waitForTimeout(500);
  await button(page, 'Reopen').click();
  await expect(button(page, 'Mark Day Complete')).toBeVisible();
  marked();
  await expect(page.getByText('Day mark cleared')).toBeVisible();
});

test('a fast from another device is shown, and no second one begins', async ({ open, server }) => {
  // Five minutes past the default goal of 16 hours, which the card later shows as "16h 5m".
  const start_at = new Date(Date.now() - 16 * HOUR - 5 * MINUTE).toISOString();
  const { id } = await server.anybody.post('/fasts/start', { start_at });
  const heal = server.faults.answer('GET /api/fasts/active', 500, { error: 'Broken' });
  // The schedule is due, so the app would begin a fast now. While it can't find out whether one is
  // running, it must not.
  const { page } = await open('web', { settings: { ...settings, ...due() } });
  await page.getByRole('alert').waitFor();
  await expect(button(page, 'Start')).toBeHidden();
  const asked = (route: string) =>
    server.faults.requests.filter(({ path }) => path === route).length;
  // Taken just before the tap, so that the growth can be put down to Retry.
  const before = asked('/api/fasts/active');
  await button(page, 'Retry').click();
  await expect.poll(() => asked('/api/fasts/active')).toBeGreaterThan(before);

  heal();
  await comeBack(page);
  await expect(card(page)).toContainText('Goal Reached · 16h 5m');
  // The one request is the test's own from above; the app has sent none.
  expect(asked('/api/fasts/start')).toBe(1);

  // Keeps the change under way long enough to see that Save can't be pressed again.
  const saved = server.faults.hold('PATCH /api/fasts/*');
  await button(card(page), 'Edit start time').click();
  await button(card(page), 'Save').click();
  await expect(button(card(page), 'Saving…')).toBeDisabled();
  saved();
  await expect(page.getByText('Start time updated')).toBeVisible();

  await server.anybody.post(`/fasts/${id}/end`);
  await comeBack(page);
  // The other device's fast is over and the schedule is still due, so the app now begins a fast of
  // its own, at zero.
  await expect(card(page)).toContainText('Fasting · 0h 0m');
});

test('a scheduled fast that a laptop has begun isn’t begun again on the phone', async ({
  open,
  server,
}) => {
  await server.anybody.post('/fasts/start', { goal_hours: 20 });
  const { page } = await open('phone with server', { settings: { ...settings, ...due() } });
  await card(page).waitFor();
  // The 20 hours come from the laptop's fast. Waiting for them first gives the check below its
  // meaning, since a missing message proves little before the card has settled.
  await expect(card(page)).toContainText('Goal: 20h');
  await expect(page.getByText('Fasting started')).toBeHidden();
});
