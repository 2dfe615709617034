/*
 * Runs the app on a phone whose plugins the test controls, and checks when health data is read and
 * shown. Each test sets up the phone through `phone.phone`, which decides what may be read and
 * which plugins are missing, and then works through the settings pages. The first two tests also
 * query `wellness_data` directly, so a message on the page is backed by stored rows. Reading and
 * storing go on in the background, so the tests poll for their effect.
 */
import { FIRST_ACCOUNT, livedDay } from '../dev/made-up/person';
import { expect, test } from './journey';

const settings = { wellnessEnabled: true };

test('a phone without a server shows its health data in the statistics, once it may read them', async ({
  open,
}) => {
  const phone = await open('phone alone', { settings });
  const { page } = phone;
  const { healthConnect } = phone.phone;
  const toggle = page.getByRole('switch', { name: 'Enable Health Connect' });
  const card = page.locator('section', { has: toggle });
  await page.goto(`${phone.url}/#/settings/wellness`);

  // Refusing everything first shows that the switch falls back to off when nothing may be read.
  healthConnect.allows = () => false;
  await toggle.click();
  await expect(page.getByText('Permissions not granted.')).toBeVisible();
  await expect(toggle).not.toBeChecked();

  // `allows` is asked for each type. One refusal out of 20 types leaves 19, and such a partial
  // grant still counts as enabled.
  healthConnect.allows = (type) => type !== 'Hydration';
  await toggle.click();
  await expect(page.getByText('Health Connect enabled (19 data types)')).toBeVisible();
  await expect(toggle).toBeChecked();
  await expect(card).toContainText('19 data types readable');
  await card.getByRole('button', { name: 'Sync', exact: true }).click();
  await expect(page.getByText(/Synced \d+ Health Connect metrics/)).toBeVisible();

  await expect(card.getByRole('switch', { name: 'Workout History' })).not.toBeChecked();
  await expect(card.getByLabel('Sync Mode').getByRole('option')).toHaveText([
    'Auto (on open)',
    'Manual only',
  ]);

  const steps = () =>
    phone.query<{ date: string; value: number }>(
      `SELECT date, value FROM wellness_data WHERE metric_type = 'steps' ORDER BY date`,
    );
  await expect.poll(() => steps().length).toBeGreaterThan(20);
  // The rows are sorted by date, so index 9 is the tenth day. The wait for more than 20 rows
  // guarantees that it exists.
  const { date, value } = steps()[9]!;
  const { hours } = livedDay(FIRST_ACCOUNT, date);
  // `livedDay` makes up the same day again from its date, so the sum of its hourly steps must
  // equal the stored total.
  expect(value).toBe(hours.reduce((sum, hour) => sum + hour.steps, 0));

  await page.goto(`${phone.url}/#/statistics?metric=hv_steps&range=1M`);
  await expect(page.getByRole('main')).toContainText(value.toLocaleString('en'));

  // The next start of the app reads the health data again.
  await phone.kill();
  // The rows go while the app is stopped, so those found afterwards can only come from the new
  // start.
  phone.query('DELETE FROM wellness_data');
  await phone.start();
  await expect.poll(() => phone.query('SELECT * FROM wellness_data').length).toBeGreaterThan(0);
});

test('a second phone says that it needs its own permission for health data', async ({ open }) => {
  const phone = await open('phone with server', {
    account: 'ann',
    settings: { ...settings, healthConnectEnabled: true },
  });
  const { page } = phone;
  await page.goto(`${phone.url}/#/settings/wellness`);
  const card = page.locator('section', {
    has: page.getByRole('heading', { name: 'Health Connect' }),
  });
  // The stored setting already says enabled, but the permission belongs to the device, so the card
  // must offer to connect.
  await expect(card).toContainText('Not connected');
  await card.getByRole('button', { name: 'Connect' }).click();
  await expect(card).toContainText('20 data types readable');
  const known = () => phone.query('SELECT * FROM wellness_data').length;
  await expect.poll(known).toBeGreaterThan(0);
});

test('an app that can’t read health data doesn’t blame the phone', async ({ open }) => {
  const phone = await open('phone alone', {
    settings: {
      ...settings,
      appearance: 'light',
      healthConnectEnabled: true,
      notifLocalEnabled: true,
    },
  });
  const { page } = phone;
  await expect.poll(() => phone.phone.systemBars.style).toBe('LIGHT');
  phone.phone.missing.add('HealthConnect');
  // The app starts again without the plugin while its setting still says enabled.
  await phone.reload();
  await page.goto(`${phone.url}/#/settings/wellness`);
  await expect(page.getByText('Requires a server connection for OAuth')).toHaveCount(3);
  // A count of zero also holds on an empty page, so the check above first waits for the page to be
  // drawn.
  await expect(page.getByText('Health Connect')).toHaveCount(0);
  await expect(page.getByRole('button', { name: 'Reset All Visible Metrics' })).toHaveCount(0);
  await page.goto(`${phone.url}/#/settings/notifications`);
  await expect(page.getByRole('switch', { name: 'Weekly Summary' })).toBeVisible();
  await expect(page.getByRole('switch', { name: 'Wellness Alerts' })).toHaveCount(0);
  await page.goto(`${phone.url}/#/wellness`);
  await expect(page.getByRole('button', { name: 'Previous day' })).toBeVisible();
  await expect(page.getByText('Health Connect')).toHaveCount(0);
  await page.getByRole('main').getByRole('link', { name: 'Server Connection' }).click();
  await expect(page).toHaveURL(/settings\/serverConnection/);
});
