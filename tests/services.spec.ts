/*
 * These tests connect outside services on the settings page, where a key for USDA is checked as
 * soon as its field is left, and a recipe collection is imported twice. Faults and service
 * addresses come from the test server.
 */
import type { Page } from '@playwright/test';
import { USDA_KEY } from '../dev/services/food-data-central';
import { expect, test } from './journey';

const open = (page: Page) => page.evaluate(() => (location.hash = '#/settings/connectedServices'));

test('a key is tested at once, and the last one typed counts', async ({ open: start, server }) => {
  const { page } = await start('web', { settings: { usdaEnabled: true } });
  await open(page);
  const key = page.getByLabel('API Key');
  // The check of the wrong key is held back, so that its answer comes after the one for the right
  // key.
  server.faults.delay('GET /usda/foods/search', 2000, 1);
  await key.fill('wrong');
  await key.blur();
  await expect(page.getByText('Testing connection…')).toBeVisible();
  await key.fill(USDA_KEY);
  await key.blur();
  await expect(page.getByText('USDA API key verified')).toBeVisible();
  // By now the late answer for the wrong key has arrived. If it replaced the newer result,
  // "Connected" would be gone.
  await page.waitForTimeout(2000);
  await expect(page.getByText('Connected', { exact: true })).toBeVisible();
});

for (const way of ['web', 'phone with server'] as const)
  test(`a whole recipe collection can be imported, also repeatedly (${way})`, async ({
    open: start,
    server,
  }) => {
    test.slow();
    const settings = {
      panveloEnabled: true,
      panveloBaseUrl: `${new URL(server.services.openFoodFacts).origin}/panvelo`,
      panveloApiToken: 'panvelo-token',
    };
    const { page } = await start(way, { settings });
    await open(page);
    // The second round meets the same 120 recipes, so it must update them all and add none.
    for (const said of ['Imported 120, updated 0', 'Imported 0, updated 120']) {
      await page.getByRole('button', { name: 'Import All' }).click();
      await page.getByRole('button', { name: 'Import', exact: true }).click();
      await expect(page.getByText(said)).toBeVisible({ timeout: 50_000 });
    }
  });
