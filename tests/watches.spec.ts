/*
 * Connects scales and watches through their providers' pages and checks that readings arrive. The
 * first test goes the whole way on the screens: credentials, a refusal, consent, syncing, the loss
 * of access and a new connection. The others prepare the provider with helpers before they open
 * the app, and look at one matter each: the return to a phone, the progress of a long fetch, and
 * the notice about Garmin. Most settings are changed on screen, while readings are checked through
 * the server's API or the phone's database.
 */
import type { Page } from '@playwright/test';
import { addDays, localDateStr } from '@/domain/dates';
import { expect, test } from './journey';
import { connect, register } from './support/wear';

/**
 * Changes only the hash, so the app moves to another screen without being loaded anew. `void`
 * keeps the assigned text from being returned.
 */
const goTo = (page: Page, route: string) =>
  page.evaluate((hash) => void (location.hash = hash), route);
const settings = { wellnessEnabled: true };
const today = localDateStr(new Date());
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

test('a scale can be connected until its weight is in the diary, and says when its access has ended', async ({
  open,
  server,
}) => {
  test.slow();
  const { page } = await open('web', { settings });
  await goTo(page, '/settings/wellness');
  await page.getByRole('switch', { name: 'Enable Withings' }).click();
  // The wait begins before the click, because the new page could otherwise open before anybody
  // listens.
  const opening = page.context().waitForEvent('page');
  await page.getByRole('link', { name: 'Open this page' }).click();
  const dashboard = await opening;
  const address = await page.getByRole('listitem').locator('code').textContent();
  // The provider sends people back to this address, so what the app tells them to copy must be
  // exactly the server's own.
  expect(address).toBe(`${server.url}/api/wellness/withings/callback`);
  await dashboard.getByLabel('Callback address').fill(address!);
  await dashboard.getByRole('button', { name: 'Create app' }).click();
  // The labels of the two pages differ in their capitals, and the app's are matched exactly, so
  // each pair names both.
  for (const [there, here] of [
    ['Client ID', 'Client ID'],
    ['Client secret', 'Client Secret'],
  ] as const) {
    const value = await dashboard.getByLabel(there).inputValue();
    await page.getByLabel(here, { exact: true }).fill(value);
  }
  await dashboard.close();
  await button(page, 'Save & Connect').click();
  await expect(page.getByText('Withings credentials saved')).toBeVisible();

  await button(page, 'Connect').click();
  await expect(page.getByText('This page stands in for Withings.')).toBeVisible();
  // Refuses first, to show that a refusal leads back to the app with an explanation and leaves the
  // way open for another attempt.
  await page.getByRole('button', { name: 'Deny' }).click();
  await expect(page.getByText("Withings: You didn't give access")).toBeVisible();
  await expect(page).toHaveURL(`${server.url}/#/wellness`);
  await goTo(page, '/settings/wellness');
  await button(page, 'Connect').click();
  await page.getByRole('button', { name: 'Allow' }).click();
  await expect(page.getByText('Withings connected!')).toBeVisible();
  await page.reload();
  // Waits until the screen is drawn. Before that, the message would be hidden in any case, and the
  // next line would prove nothing.
  await expect(page.getByRole('heading', { name: 'Wellness' })).toBeVisible();
  await expect(page.getByText('Withings connected!')).toBeHidden();

  // Counts the days with a weight among the last seven, today included: six days back plus today.
  const weighed = async () => {
    const days = await server.anybody.get(`/diary?from=${addDays(today, -6)}&to=${today}`);
    return days.filter((day: { body_stats: object }) => 'weight' in day.body_stats).length;
  };
  // Nobody has pressed Sync yet, so connecting alone must bring readings, and of more than one
  // day.
  await expect.poll(weighed).toBeGreaterThan(1);

  await goTo(page, '/settings/wellness');
  await expect(page.getByText('Linked')).toBeVisible();
  await button(page, 'Sync').click();
  await expect(page.getByText('Synced 7 days from Withings')).toBeVisible();
  // This server has no accounts, so it has to be told when to fetch readings.
  await page.getByLabel('Sync Mode').selectOption('Scheduled');
  // The choice is saved in the background, so the test waits until the server has it before it
  // goes on.
  await expect
    .poll(() => server.anybody.get('/settings'), { timeout: 15_000 })
    .toMatchObject({ watches: { withingsSyncMode: 'scheduled' } });
  // Ends the access on the provider's side. The app isn't told here, so the sync that follows has
  // to find out.
  await fetch(`${server.services.withings}/account`, { method: 'POST' });
  await button(page, 'Sync').click();
  await expect(page.getByText('Not Connected')).toBeVisible();
  await expect(
    page.getByText("Withings has ended Zelvora's access. Your readings are still here.").first(),
  ).toBeVisible();

  // The wellness screen says it, too, above all that was measured.
  await goTo(page, '/wellness');
  const note = page.getByRole('status').getByText("Withings has ended Zelvora's access.");
  await expect(note).toBeVisible();
  // Losing the access must not take away what was already measured.
  await expect(page.getByRole('listitem').filter({ hasText: 'Weight' }).first()).toBeVisible();
  await button(page, 'Connect').click();
  await page.getByRole('button', { name: 'Allow' }).click();
  await expect(page.getByText('Withings connected!')).toBeVisible();
  // A locator searches again each time, so this sees the screen as it is after the new connection.
  await expect(note).toBeHidden();
});

test('back from the provider’s page, a phone shows the result and has the readings', async ({
  open,
  server,
}) => {
  await register(server, server.anybody, 'withings');
  const app = await open('phone with server', { settings: { ...settings, withingsEnabled: true } });
  const { page } = app;
  await goTo(page, '/settings/wellness');
  const opening = page.context().waitForEvent('page');
  await button(page, 'Connect').click();
  const browser = await opening;
  // People who close the provider's page can begin again.
  await browser.getByRole('button', { name: 'Allow' }).waitFor();
  // Returns to the app while the provider's page is still undecided. The button must not stay
  // locked, and the page left open can still be used to allow the access afterwards.
  app.resume();
  await expect(button(page, 'Connect')).toBeEnabled();
  await browser.getByRole('button', { name: 'Allow' }).click();
  await browser.close();
  // The consent was given in another page, so the phone takes up the result when people come back
  // to it.
  app.resume();
  await expect(page.getByText('Linked')).toBeVisible();

  // Lets the server fetch 15 days first, from 14 days ago to today. The phone's own sync then has
  // something to collect.
  await server.anybody.post('/wellness/withings/sync', { from: addDays(today, -14), to: today });
  await button(page, 'Sync').click();
  await expect(page.getByText('Synced 7 days from Withings')).toBeVisible();
  // Asks the phone's database, not the screen, to show that the readings are stored on the device.
  const weights = app.query("SELECT * FROM wellness_data WHERE metric_type = 'weight_kg'");
  expect(weights.length).toBeGreaterThan(5);
});

test('fetching a year of readings shows its progress and goes on in the background', async ({
  open,
  server,
}) => {
  test.slow();
  await connect(server, server.anybody, 'fitbit');
  // Holds back one kind of request, so that the fetch can't finish before the progress has been
  // seen. It has to be in place before the fetch starts.
  const heal = server.faults.hold(
    'GET /google/v4/users/me/dataTypes/daily-vo2-max/dataPoints:reconcile',
  );
  // Both ends count: 364 days back plus today makes the 365 that the progress bar names.
  const year = { from: addDays(today, -364), to: today };
  // Isn't awaited, because the fetch depends on the request held above, which is released only
  // after the page has been looked at.
  void server.anybody.send('POST', '/wellness/fitbit/sync', year);
  // The page opens after the fetch has begun, so it has to learn of the progress from the server.
  const { page } = await open('web', { settings: { ...settings, fitbitEnabled: true } });
  await goTo(page, '/settings/wellness');
  await expect(page.getByRole('progressbar', { name: /of 365 days loaded/ })).toBeVisible();
  heal();
  await expect(page.getByRole('progressbar')).toBeHidden({ timeout: 30_000 });
  const days = await server.anybody.get(`/wellness/fitbit/data?from=${year.from}&to=${today}`);
  // The limit lies below 365, which leaves room for days without readings.
  expect(Object.keys(days).length).toBeGreaterThan(300);
});

test('Garmin can only be connected on servers of its partners', async ({ open, server }) => {
  const { page } = await open('web', { settings: { ...settings, garminEnabled: true } });
  await goTo(page, '/settings/wellness');
  await expect(page.getByText('Garmin shares readings with its partners only')).toBeVisible();
  await expect(page.getByLabel('Consumer Key')).toBeHidden();

  const status = { connected: false, configured: false };
  // With this answer the fields appear after a reload, so it is the status reported by the server
  // that decides between them and the notice.
  server.faults.answer('GET /api/wellness/garmin/status', 200, status);
  await page.reload();
  await expect(page.getByLabel('Consumer Key')).toBeVisible();
});
