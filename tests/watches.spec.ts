import type { Page } from '@playwright/test';
import { addDays, localDateStr } from '@/domain/dates';
import { expect, test } from './journey';

const goTo = (page: Page, route: string) =>
  page.evaluate((hash) => void (location.hash = hash), route);
const settings = { wellnessEnabled: true };

/** From the first switch to the provider's page. */
async function begin(page: Page, name: string) {
  await goTo(page, '/settings/wellness');
  await page.getByRole('switch', { name: `Enable ${name}` }).click();
  // A server without accounts has an administrator's credentials for whoever uses it.
  await expect(page.getByLabel('Client ID')).toHaveValue('made-up-client');
  await page.getByRole('button', { name: 'Save & Connect' }).click();
  await expect(page.getByText(`${name} credentials saved`)).toBeVisible();
  await page.getByRole('button', { name: 'Connect', exact: true }).click();
}

test('a scale is connected, asked for its weights, and forgotten at its maker', async ({
  open,
  server,
}) => {
  const { page } = await open('web', { settings });
  await begin(page, 'Withings');
  await expect(page.getByText('This page stands in for Withings.')).toBeVisible();
  await page.getByRole('button', { name: 'Deny' }).click();
  await expect(page.getByText('Withings: Access was not given')).toBeVisible();
  await expect(page).toHaveURL(`${server.url}/#/wellness`);

  await goTo(page, '/settings/wellness');
  await page.getByRole('button', { name: 'Connect', exact: true }).click();
  await page.getByRole('button', { name: 'Allow' }).click();
  await expect(page.getByText('Withings connected!')).toBeVisible();
  await page.reload();
  await expect(page.getByRole('heading', { name: 'Wellness' })).toBeVisible();
  await expect(page.getByText('Withings connected!')).toBeHidden();

  await goTo(page, '/settings/wellness');
  await expect(page.getByText('Linked')).toBeVisible();
  const days = page.getByTitle('Custom Number of Days (Max 365)');
  await days.fill('400');
  await days.blur();
  await expect(days).toHaveValue('365');
  await page.getByRole('button', { name: 'Sync', exact: true }).click();
  await expect(page.getByText(/Synced \d+ Withings metrics for/)).toBeVisible();

  const other = await page.context().newPage();
  await other.goto(`${server.url}/api/wellness/withings/consent`);
  await other.getByRole('button', { name: 'Take access away' }).click();
  await expect(other.getByText('Zelvora has no access')).toBeVisible();
  await page.getByRole('button', { name: 'Sync', exact: true }).click();
  await expect(page.getByText('Withings sync failed: Access was revoked.')).toBeVisible();
  await expect(page.getByText('Not Connected')).toBeVisible();
  await expect(page.getByRole('button', { name: 'Connect', exact: true })).toBeEnabled();
});

test('back from the provider, a phone shows what came of it, and has the readings', async ({
  open,
  server,
}) => {
  const app = await open('phone with server', { settings });
  const { page } = app;
  const opening = page.context().waitForEvent('page');
  await begin(page, 'Withings');
  const browser = await opening;
  // Somebody who gives up there can begin again.
  await browser.getByRole('button', { name: 'Allow' }).waitFor();
  app.resume();
  await expect(page.getByRole('button', { name: 'Connect', exact: true })).toBeEnabled();
  await browser.getByRole('button', { name: 'Allow' }).click();
  await browser.close();
  app.resume();
  await expect(page.getByText('Linked')).toBeVisible();

  const to = localDateStr(new Date());
  await server.anybody.post('/wellness/withings/sync', { from: addDays(to, -14), to });
  await page.getByRole('button', { name: 'Sync', exact: true }).click();
  await expect(page.getByText(/Synced \d+ Withings metrics for/)).toBeVisible();
  const weights = app.query("SELECT * FROM wellness_data WHERE metric_type = 'weight_kg'");
  expect(weights.length).toBeGreaterThan(5);
});
