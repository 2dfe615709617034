/*
 * Checks the statistics screen, from the chosen metric and range to the shown mean, the exported
 * file and the way back to a day. The first test runs once for each of `ways`, with the same two
 * days of food. The others run on the web only and make the server slow or let it fail, to see
 * that late or missing answers are never taken for values. Screens are opened by setting the hash
 * in the running app, so a fault can be put in place between start and screen.
 */
import { readFile } from 'node:fs/promises';
import type { Page } from '@playwright/test';
import { addDays, localDateStr } from '@/domain/dates';
import { dateToText } from '@/domain/date-text';
import { expect, test, ways } from './journey';
import { expectAccessible } from './support/accessible';

const today = localDateStr(new Date());
/**
 * `ago` serves as the item's id and as its protein too: `day(3, 2100.5)` lies three days back and
 * has 3 of protein, so the two metrics can't be mixed up unnoticed.
 */
const day = (ago: number, calories: number) => ({
  date: addDays(today, -ago),
  items: [{ uuid: `${ago}`, meal: 0, name: 'Food', nutrition: { calories, proteins: ago } }],
});
const days = [day(1, 1800), day(3, 2100.5)];

for (const way of ways)
  test(`the statistics show a metric over a range, lead to each day, and can be exported (${way}) @chromium`, async ({
    open,
  }) => {
    const app = await open(way, { days });
    const { page } = app;
    await page.evaluate(() => (location.hash = '#/statistics?metric=proteins&range=7'));
    await expect(page.getByRole('button', { name: 'Protein', pressed: true })).toBeVisible();
    await expect(page.getByRole('button', { name: '1W', pressed: true })).toBeVisible();
    // Until the first sync a phone has no values, and proposes the calories a second time.
    await page.getByRole('button', { name: 'Calories' }).first().click();
    // Only days with entries count: (1800 + 2100.5) / 2 = 1950.25, shown with one decimal. Divided
    // by all seven days it would be 557.2.
    await expect(page.getByText('1,950.3')).toBeVisible();

    // The wait has to begin before the click, or a quick download would be missed. Where there is
    // no download, a message names the saved file instead.
    const saved = way === 'web' ? page.waitForEvent('download') : null;
    await page.getByRole('button', { name: 'Export CSV' }).click();
    if (saved) {
      const file = await saved;
      expect(file.suggestedFilename()).toBe('calories-7.csv');
      // The rows run from the oldest day to the newest, although `days` lists them the other way
      // round. Days without entries get no row, and the numbers are neither grouped nor rounded.
      expect(await readFile(await file.path(), 'utf8')).toBe(
        `Date,Value\n${addDays(today, -3)},2100.5\n${addDays(today, -1)},1800`,
      );
    } else await expect(page.getByText('Saved to Downloads/calories-7.csv')).toBeVisible();

    const yesterday = dateToText(addDays(today, -1), 'US');
    await page.getByRole('button', { name: `Open Diary for ${yesterday}` }).click();
    await expect(page.getByText('Yesterday')).toBeVisible();
    await expect(page.getByRole('region', { name: 'Breakfast' })).toContainText('1,800');
  });

test('a late answer for another metric is ignored', async ({ open, server }) => {
  const settings = { fitbitEnabled: true };
  const { page } = await open('web', { days, settings });
  // The steps are still on their way when the calories are chosen, so their answer comes last.
  server.faults.delay('GET /api/wellness/*', 1500);
  await page.evaluate(() => (location.hash = '#/statistics?metric=hv_steps'));
  await page.getByRole('button', { name: 'Calories', exact: true }).click();
  await expect(page.getByRole('slider', { name: 'Calories by day' })).toBeVisible();
  // This outlasts the delay of 1500 ms, so the second look at the slider comes after the late
  // answer.
  await page.waitForTimeout(1800);
  await expect(page.getByRole('slider', { name: 'Calories by day' })).toBeVisible();
  await expect(page.getByLabel('Loading…')).toBeHidden();
  await expectAccessible(page);
});

/** When settings arrive late, everything is read again, and the button is gone. */
async function tryAgain(page: Page) {
  const retry = page.getByRole('button', { name: 'Retry' });
  await expect(async () => {
    // The button may vanish between the look and the click. The short timeout then fails this
    // attempt only, and `toPass` starts another.
    if (await retry.isVisible()) await retry.click({ timeout: 1000 });
    await expect(page.getByRole('alert')).toBeHidden({ timeout: 3000 });
  }).toPass();
}

test('a diary that cannot be read says so', async ({ open, server }) => {
  const { page } = await open('web');
  const heal = server.faults.answer('GET /api/diary', 500, { error: 'Not today' });
  await page.evaluate(() => (location.hash = '#/statistics'));
  await expect(page.getByRole('alert')).toContainText('Retry');
  // A failed reading must not pass for a period without entries.
  await expect(page.getByText('No data for this period')).toBeHidden();
  heal();
  await tryAgain(page);
});

test('steps that can’t be read don’t count as 0', async ({ open, server }) => {
  const { page } = await open('web', { settings: { fitbitEnabled: true } });
  const heal = server.faults.answer('GET /api/wellness/*', 500, { error: 'Not today' });
  await page.evaluate(() => (location.hash = '#/statistics?metric=hv_steps'));
  await expect(page.getByRole('alert')).toContainText('Retry');
  heal();
  await tryAgain(page);
});
