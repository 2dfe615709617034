/*
 * Drives the wellness screen in a browser and on phones, and checks readings, cards, the routes of
 * runs, syncing and connecting. Usually a test first gives the test server readings or a connected
 * maker, and then opens the app with the settings it needs. Faults set on the server make its
 * answers fail, lag or wait, which shows what the screen does in the meantime. Dates count back
 * from one shared day, and openDay reaches a certain day through a key in the session storage.
 */
import AxeBuilder from '@axe-core/playwright';
import type { Page } from '@playwright/test';
import { addDays, localDateStr } from '@/domain/dates';
import type { WireWorkout } from '@/domain/wire';
import { connect, lastWorn, register, wear } from './support/wear';
import { expect, test } from './journey';
import type { TestServer } from './server';
import { expectAccessible } from './support/accessible';

const today = localDateStr(new Date());
const settings = {
  wellnessEnabled: true,
  workoutsEnabled: true,
  fitbitEnabled: true,
  garminEnabled: true,
  withingsEnabled: true,
};

/**
 * Only the hash changes, so the app turns to another route without loading again and keeps what it
 * has in memory. Tests that are offline depend on this.
 */
const goTo = (page: Page, route: string) =>
  page.evaluate((hash) => void (location.hash = hash), route);
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const metric = (page: Page, name: string) =>
  page.getByRole('listitem').filter({ has: page.getByText(name, { exact: true }) });

/**
 * Gives the server the steps of some days: a thousand for today, and a thousand more for each day
 * before.
 */
const walk = (server: TestServer, days: number) =>
  server.anybody.post('/sync/push', {
    wellness: Array.from({ length: days }, (_, ago) => ({
      date: addDays(today, -ago),
      source: 'garmin',
      metric_type: 'steps',
      value: 1000 * (ago + 1),
    })),
  });

/** Opens the screen on a day, as the statistics do. */
async function openDay(page: Page, date: string) {
  // The detour over another screen makes the wellness screen open anew, even if it was already
  // shown; setting the same hash again would do nothing. The key has to be stored before the last
  // step, because the screen looks for it when it opens.
  await goTo(page, '/foods');
  await expect(page.getByRole('heading', { name: 'Foods', level: 1 })).toBeVisible();
  await page.evaluate((day) => sessionStorage.setItem('zv:wellnessTargetDate', day), date);
  await goTo(page, '/wellness');
}

test('each day shows its own readings, however slow or broken the server is', async ({
  open,
  server,
}) => {
  await walk(server, 60);
  const { page } = await open('web', { settings });
  await page.setViewportSize({ width: 390, height: 844 });
  // The fault has to be in place before the screen asks for its data. An error must show as an
  // alert and not as a day without data, and heal() ends the fault so that Retry can succeed.
  const heal = server.faults.answer('GET /api/wellness/:maker/data', 500, { error: 'Not today' });
  await goTo(page, '/wellness');
  await expect(page.getByRole('alert')).toContainText('Not today');
  await expect(page.getByText('No data for today')).toBeHidden();
  heal();
  await button(page, 'Retry').click();
  await expect(page.getByRole('alert')).toBeHidden();
  await expect(metric(page, 'Steps')).toContainText('1,000');
  await expect(button(page, 'Next day')).toBeDisabled();

  // From here on answers come 300 ms late. The checks below read the text once instead of waiting
  // for it, so a placeholder or the number of the day before would fail them. They pass only if
  // the neighbouring days are at hand before the button is pressed.
  server.faults.delay('GET /api/*', 300);
  for (const steps of ['2,000', '3,000', '4,000', '5,000', '6,000']) {
    await button(page, 'Previous day').click();
    expect(await metric(page, 'Steps').textContent()).toContain(steps);
  }
  // Five steps back led to 6,000, the value of five days ago, so one step forward is 5,000.
  await button(page, 'Next day').click();
  expect(await metric(page, 'Steps').textContent()).toContain('5,000');

  // The screen hasn't read this day by itself.
  await openDay(page, addDays(today, -50));
  // The day 50 days ago has 1000 * (50 + 1) steps. It lies within the 60 days that walk has sent.
  await expect(metric(page, 'Steps')).toContainText('51,000');
  // The session storage outlives a reload, but the chosen day must not: the screen is back at
  // today.
  await page.reload();
  await expect(metric(page, 'Steps')).toContainText('1,000');
  await expect(page.getByText('This Week')).toBeVisible();
  // The total of seven days up to today: 1,000 + 2,000 + … + 7,000 = 28,000. It doesn't depend on
  // the weekday on which the test runs.
  await expect(page.getByText('28,000')).toBeVisible();
});

test('every card of the wellness screen shows once, at every width', async ({ open, server }) => {
  // Triples the time limit, as three sizes with four tabs make twelve accessibility scans.
  test.slow();
  await wear(server.anybody, { days: 40 });
  await connect(server, server.anybody, 'fitbit');
  await connect(server, server.anybody, 'withings');
  // This server seems to belong to a partner of Garmin.
  server.faults.answer('GET /api/wellness/garmin/status', 200, { connected: true });
  server.faults.answer('POST /api/wellness/garmin/sync', 200, { synced: 1 });
  const { page } = await open('web', { settings });
  await goTo(page, '/wellness');
  // Strings are compared exactly. The sleep type depends on the data, so a pattern allows several
  // names, and its anchors make it match the whole text.
  const cards = {
    Activity: ['Steps', 'This Week'],
    Sleep: ['Sleep Score', 'Sleep Debt', /^(Early Bird|\w+ Type|Intermediate|Night Owl)$/],
    Heart: ['SpO2', 'Daily Readiness'],
    Body: ['Body Fat'],
  };
  for (const [width, height, theme] of [
    [390, 844, 'light'],
    [820, 1180, 'dark'],
    [1440, 900, 'light'],
  ] as const) {
    await page.setViewportSize({ width, height });
    // Without motion, a scan doesn't measure colours halfway through a fade.
    await page.emulateMedia({ colorScheme: theme, reducedMotion: 'reduce' });
    for (const [tab, names] of Object.entries(cards)) {
      await page.getByRole('tab', { name: tab }).click();
      // Only visible elements count, so a copy hidden at this width does no harm, while a card
      // that is shown twice or not at all fails.
      for (const name of names)
        await expect(
          page.getByText(name, { exact: true }).and(page.locator(':visible')),
        ).toHaveCount(1);
      const { violations } = await new AxeBuilder({ page }).analyze();
      // Turning violations into strings makes a failure readable: it names the width, the tab, the
      // rule and the first element concerned.
      expect(violations.map(({ id, nodes }) => `${width} ${tab} ${id}: ${nodes[0]?.html}`)).toEqual(
        [],
      );
    }
  }
  await expect(button(page, 'Sync All')).toBeVisible();
  // The loop ended on the tab Body, so a selected Heart tab must come from this click.
  await button(page, /Today's Readiness/).click();
  await expect(page.getByRole('tab', { name: 'Heart' })).toHaveAttribute('aria-selected', 'true');
});

/** Returns the latest runs. */
async function runs(server: TestServer): Promise<WireWorkout[]> {
  await connect(server, server.anybody, 'fitbit');
  // Both ends count, so this range covers 40 days.
  const days = { from: addDays(today, -39), to: today };
  await server.anybody.post('/wellness/fitbit/workouts/sync', days);
  await server.anybody.post('/wellness/fitbit/sync', days);
  const path = `/wellness/fitbit/workouts?from=${days.from}&to=${days.to}`;
  const all: WireWorkout[] = await server.anybody.get(path);
  // Nothing is sorted here. Callers take the first runs as the latest, so they rely on the order
  // in which the server lists them.
  return all.filter(({ has_gps }) => has_gps);
}
const map = (page: Page) => page.getByRole('group', { name: 'Route' });
const openRun = (page: Page) => button(page, /\d mi/).click();

test('a run’s route is shown, also without a connection', async ({ open, server }) => {
  test.slow();
  const [later, earlier] = await runs(server);
  const app = await open('web', { settings });
  const { page } = app;
  // A locator is looked up anew at each use, so this one follows whichever run's map is open at
  // the time.
  const line = map(page).locator('path').first();
  const fetched = () => server.faults.requests.filter(({ path }) => path.endsWith('/gps')).length;
  // Turns day by day until the date is on the screen, and does nothing if it already is. The date
  // must lie in the direction of the named button, or the loop goes on until the test times out.
  const turnTo = async (name: string, date: string) => {
    const label = button(page, date);
    while (!(await label.isVisible())) await button(page, name).click();
  };
  // Turns a date into the form of the screen: 2025-03-04 first becomes 03-04/2025 and then
  // 03/04/2025.
  const dateOf = ({ date }: WireWorkout) => date.replace(/(\d+)-(.*)/, '$2/$1').replace('-', '/');

  // Holds back the answer for the later run, so that it arrives while the earlier run is open. The
  // late route must not replace the one on the screen.
  const letGo = server.faults.hold('POST /api/wellness/fitbit/workouts/:id/gps', 1);
  await openDay(page, later!.date);
  await openRun(page);
  await expect(page.getByText('Loading route…')).toBeVisible();
  await button(page, 'Close').click();
  await turnTo('Previous day', dateOf(earlier!));
  await openRun(page);
  await expect(line).toBeVisible();
  await expect(map(page).locator('.leaflet-tile-loaded').first()).toBeVisible();
  await expect(map(page)).toContainText('OpenStreetMap');
  const drawn = await line.getAttribute('d');
  letGo();
  // A wrong redraw would have no sign to wait for, so the test gives it half a second to happen.
  await page.waitForTimeout(500);
  expect(await line.getAttribute('d')).toBe(drawn);
  await button(page, 'Close').click();
  await turnTo('Next day', dateOf(later!));
  await openRun(page);
  await expect(line).toBeVisible();
  // The two runs have different routes, so an equal line would mean that the map still shows the
  // earlier run.
  expect(await line.getAttribute('d')).not.toBe(drawn);
  // One request for each run. Opening the later run again must use the answer that came after its
  // sheet was closed.
  expect(fetched()).toBe(2);
  await button(page, 'Close').click();

  await goTo(page, '/foods');
  await app.goOffline();
  await openDay(page, earlier!.date);
  await openRun(page);
  await expect(line).toBeVisible();
  // count() doesn't wait, so it has to follow the check that the line is visible.
  expect(await map(page).locator('path').count()).toBeGreaterThan(2);
  await expect(page.getByRole('alert')).toBeHidden();
  await expectAccessible(page, '[role=dialog]');
});

test('a phone gets a route with its next sync, and keeps its other readings', async ({
  open,
  server,
}) => {
  const [run] = await runs(server);
  const app = await open('phone with server', { settings });
  const { page } = app;
  await openDay(page, run!.date);
  await openRun(page);
  await expect(map(page).locator('path').first()).toBeVisible();
  await expect(map(page).locator('.leaflet-tile-loaded').first()).toBeVisible();
  await page.keyboard.press('Escape');
  await button(page, /^Sync Fitbit/)
    .first()
    .click();
  await expect(page.getByText(/^Synced \d+ days$/)).toBeVisible();
  await expect(metric(page, 'Steps')).not.toContainText('—');
  // Only one run was opened, so only one workout has a route in the phone's database.
  const stored = () => app.query('SELECT * FROM workouts WHERE gps_data IS NOT NULL').length;
  await expect.poll(stored).toBe(1);

  // After a new start nothing is left in memory, and without a connection the route can only come
  // from what the phone has stored.
  await app.kill();
  await app.start();
  await app.goOffline();
  await openDay(page, run!.date);
  await openRun(page);
  await expect(map(page).locator('path').first()).toBeVisible();
});

test('a phone that starts without a network says why there are no readings', async ({ open }) => {
  const app = await open('phone with server', { settings });
  await expect(app.page.getByRole('heading', { name: 'Diary' })).toBeVisible();
  await app.kill();
  await app.switchOn();
  // The connection goes before the page loads, so the app has had no chance to read anything since
  // it was killed.
  await app.goOffline();
  await app.page.goto(app.url);
  await openDay(app.page, addDays(today, -30));
  await expect(app.page.getByText('so it needs a connection')).toBeVisible();
});

test('a phone without a server shows its own readings', async ({ open }) => {
  const { page } = await open('phone alone', { settings: { wellnessEnabled: true } });
  await goTo(page, '/settings/wellness');
  await page.getByRole('switch', { name: 'Enable Health Connect' }).click();
  await expect(page.getByText(/Health Connect enabled/)).toBeVisible();
  await goTo(page, '/wellness');
  await button(page, 'Sync Health Connect').first().click();
  await expect(page.getByText('Health Connect synced')).toBeVisible();
  // Shortly after midnight there are no steps of today.
  await openDay(page, lastWorn(addDays(today, -1)));
  await expect(metric(page, 'Steps')).not.toContainText('—');
  await page.getByRole('tab', { name: 'Body' }).click();
  await expect(metric(page, 'Weight')).toBeVisible();
});

test('a browser shows only cards that a phone’s health data can fill, and no way to sync', async ({
  open,
  server,
}) => {
  const walked = { source: 'health_connect', metric_type: 'steps', value: 5000 };
  await server.anybody.post('/sync/push', {
    wellness: [{ ...walked, date: addDays(today, -1) }],
  });
  // The only reading is from yesterday, so today must show its cards along with the note that it
  // has no data.
  const { page } = await open('web', {
    settings: { wellnessEnabled: true, healthConnectEnabled: true },
  });
  await goTo(page, '/wellness');
  await expect(metric(page, 'Steps')).toBeVisible();
  await expect(page.getByText('No data for today')).toBeVisible();
  // A missing element counts as hidden at once. These checks prove something only because they
  // follow others that wait for the screen or the tab to appear.
  await expect(page.getByText('to pull the latest')).toBeHidden();
  await page.getByRole('tab', { name: 'Heart' }).click();
  await expect(metric(page, 'SpO2')).toBeVisible();
  await expect(metric(page, 'HRV (RMSSD)')).toBeHidden();
});

test('people who have only a scale are led to connect it', async ({ open, server }) => {
  const { page } = await open('web', {
    settings: { wellnessEnabled: true, withingsEnabled: true },
  });
  // Registers the maker without connecting it, so that the screen has a connection to offer.
  await register(server, server.anybody, 'withings');
  await goTo(page, '/wellness');
  // A list with one pattern also demands that there is exactly one tab.
  await expect(page.getByRole('tab')).toHaveText([/Body/]);
  await button(page, 'Connect Withings').click();
  await page.getByRole('button', { name: 'Allow' }).click();
  await expect(page.getByText('Withings connected!')).toBeVisible();
  // The weight has to appear after connecting without a press on the sync button.
  await expect(metric(page, 'Weight')).toBeVisible();
  await expect(button(page, /^Sync Withings/).first()).toBeVisible();
});
