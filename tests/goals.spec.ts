/*
 * Checks how goals are entered, converted, stored and shown, with one diary entry of 500 kcal as
 * the amount eaten. The expected texts are "eaten / goal" pairs worked out from that entry and, in
 * adaptive mode, from a fixed estimate of 2600 kcal. Tests move between screens with `go`, and
 * `server` is used to replace the estimate, to seed measurements and to read back what was stored.
 */
import type { Page } from '@playwright/test';
import { addDays, localDateStr } from '@/domain/dates';
import type { DiaryItem } from '@/domain/records';
import { expect, test, ways } from './journey';
import { expectAccessible } from './support/accessible';

const today = localDateStr(new Date());
/**
 * The texts expected below depend on these numbers: 500 kcal appears as 2,092 kJ, protein as 20
 * and sugars as 5.
 */
const oats: DiaryItem = {
  uuid: 'oats',
  meal: 0,
  name: 'Oats',
  quantity: 1,
  nutrition: { calories: 500, proteins: 20, sugars: 5 },
};
const days = [{ date: today, items: [oats] }];
/**
 * Answered in place of the server's own calculation, so `tdee` gives the adaptive tests a known
 * 2600 kcal to work from.
 */
const estimate = {
  ready: true,
  daysAvailable: 35,
  daysRequired: 21,
  windowDays: 35,
  tdee: 2600,
  trendKgPerWeek: -0.5,
  confidence: 0.95,
  weightSource: 'manual',
};

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const sheet = (page: Page) => page.getByRole('dialog');
const tab = (page: Page, name: string) => page.getByRole('tab', { name });
const nutrients = (page: Page) => page.getByRole('region', { name: 'Nutrients' });

/**
 * Uses the app's own navigation instead of loading an address, so it also works offline and keeps
 * the state of the page.
 */
async function go(page: Page, name: 'Diary' | 'Goals') {
  await page.getByRole('navigation', { name: 'Main navigation' }).getByText(name).click();
  await expect(page.getByRole('heading', { level: 1, name })).toBeVisible();
}

for (const way of ways)
  test(`a goal that is entered in kJ shows in the diary until it is removed (${way})`, async ({
    open,
    server,
  }) => {
    const account = way === 'phone alone' ? undefined : 'ann';
    const { page } = await open(way, { days, settings: { energyUnit: 'kJ' }, account });
    await go(page, 'Goals');
    await tab(page, 'All Fields').click();
    await button(page, /^Kilojoules/).click();
    // The line break presses Enter, which saves. 8368 kJ / 4.184 is 2000 kcal, the value stored on
    // the server, and the 500 kcal eaten show as 2,092 kJ.
    await page.keyboard.type('8368\n');
    await expect(sheet(page)).toBeHidden();
    await tab(page, 'Your Goals').click();
    await expect(nutrients(page)).toContainText('2,092 / 8,368 kJ');
    if (account) {
      const ann = await server.signUp(account);
      // The setting reaches the server some time after the sheet closes, hence the poll. `goals`
      // may still be absent in early answers.
      await expect.poll(async () => (await ann.get('/settings')).goals?.calories.max).toBe(2000);
    }

    await page.reload();
    await button(page, /^Kilojoules/).click();
    await button(page, 'Remove Goal').click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'Remove' }).click();
    await expect(page.getByText('No goals set yet.')).toBeVisible();
  });

test('goals in percent follow the energy that the person burns, on every screen', async ({
  open,
  server,
}) => {
  server.faults.answer('GET /api/goals/adaptive-tdee', 200, estimate);
  // Protein: 30% of 2600 kcal is 780 kcal, and at 4 kcal per gram that is 195 g. Sugars: 50 g are
  // 200 kcal, or 7.7% of 2600.
  const goals = { proteins: { max: 30, isPercent: true }, sugars: { max: 50 } };
  const settings = { calorieGoalMode: 'adaptive', macroLegendMode: 'grams', goals };
  const { page } = await open('web', { days, settings });
  await page.setViewportSize({ width: 1440, height: 900 });
  await expect(page.getByText(/^Protein\s+20\/195g/)).toBeVisible();
  await go(page, 'Goals');
  await expect(button(page, /^Protein 195/)).toBeVisible();
  await button(page, 'All Fields').click();
  await expect(button(page, /^Protein/)).toContainText('20 / 195 g');

  await button(page, /^Sugars/).click();
  await sheet(page).getByRole('switch', { name: 'Goal as % of calories' }).click();
  await expect(sheet(page).getByLabel('Value (% of calories)')).toHaveValue('7.7');
  await button(page, 'Save Goal').click();
  // The goal is now saved as a percentage, yet 7.7% of 2600 kcal / 4 is 50.05 g, so the row still
  // reads 50.
  await expect(button(page, /^Sugars/)).toContainText('5 / 50 g');
});

test('measurements are shown with their goals, with today’s value or an older one', async ({
  open,
  server,
}) => {
  const steps = { date: today, source: 'garmin', metric_type: 'steps', value: 9000 };
  await server.anybody.post('/sync/push', { wellness: [steps] });
  // Ten days old, so the row must show this weight with "as of", while the steps are from today.
  const weighed = { date: addDays(today, -10), body_stats: { weight: 72.4, weight_unit: 'kg' } };
  const goals = { weight: { max: 70 }, steps: { min: 10_000, isMin: true } };
  const settings = { goals, wellnessEnabled: true, garminEnabled: true, weightUnit: 'kg' };
  const { page } = await open('web', { days: [...days, weighed], settings });
  await go(page, 'Goals');
  await expect(button(page, /^Weight/)).toContainText('72.4 / 70 kg · as of');
  await expect(button(page, /^Daily Steps/)).toContainText('9,000 / 10,000 steps');
  const asked = server.faults.requests.map(({ path }) => path);
  // Compares whole paths: requests for single days under /api/diary/ are allowed, but not one to
  // /api/diary itself.
  expect(asked).not.toContain('/api/diary');
});

test('a weekday’s own goal is used by the ring, the row and the diary', async ({ open }) => {
  const { page } = await open('web', { days });
  await page.setViewportSize({ width: 1440, height: 900 });
  await go(page, 'Goals');
  await button(page, 'All Fields').click();
  await button(page, /^Calories/).click();
  const everyDay = sheet(page).getByRole('switch', { name: 'Same goal every day' });
  // Measured before the click, because turning the switch off brings in the seven fields that
  // could move it.
  const place = await everyDay.boundingBox();
  await everyDay.click();
  // The fields of seven days push no other switch under the finger.
  expect(await everyDay.boundingBox()).toEqual(place);
  // The fields are taken in the order of getDay, where 0 is Sunday. Today alone gets 1199, so a
  // screen that used another weekday would show 2,500.
  for (const [day, field] of (await sheet(page).getByRole('textbox').all()).entries())
    await field.fill(day === new Date().getDay() ? '1199' : '2500');
  await button(page, 'Save Goal').click();
  await expect(button(page, /^Calories/)).toContainText('500 / 1,199 kcal');
  const preview = page.getByRole('complementary', { name: 'Preview' });
  await expect(preview).toContainText('of 1,199');
  await expect(preview).toContainText('Extreme calorie target (1,199 kcal)');
  await go(page, 'Diary');
  await expect(page.getByText('of 1,199')).toBeVisible();
});

test('goals and whole sets of them can be changed without a connection, and are sent later', async ({
  open,
  server,
}) => {
  server.faults.answer('GET /api/goals/adaptive-tdee', 200, estimate);
  const goals = { calories: { max: 2000 }, sodium: { max: 2300 } };
  const settings = { calorieGoalMode: 'adaptive', goals };
  const app = await open('web', { days, settings, account: 'ann' });
  const { page } = app;
  const ann = await server.signUp('ann');
  const storedGoals = async () => (await ann.get('/settings')).goals;
  await go(page, 'Goals');
  // The estimate takes the place of the 2000 kcal goal. The same text is expected again offline,
  // so it must survive without the server.
  await expect(nutrients(page)).toContainText('500 / 2,600 kcal');

  await app.goOffline();
  await tab(page, 'Templates').click();
  await button(page, 'Save Current Goals').click();
  // The name looks like markup on purpose: it must appear letter by letter and not as bold text.
  // The template is saved while sodium is still 2300.
  await page.keyboard.type('<b>Cut</b>\n');
  await tab(page, 'Your Goals').click();
  await button(page, /^Sodium/).click();
  await page.keyboard.type('1500\n');
  await expect(button(page, /^Sodium/)).toContainText('1,500 mg');
  await button(page, /^Daily Water Goal/).click();
  await page.keyboard.type('2500\n');
  await expect(button(page, /^Daily Water Goal/)).toContainText('0 / 2,500 ml');
  await go(page, 'Diary');
  await go(page, 'Goals');
  await expect(nutrients(page)).toContainText('500 / 2,600 kcal');
  await app.goOnline();
  // Nothing is pressed after the connection returns, so the change made offline has to be sent by
  // itself.
  await expect.poll(async () => (await storedGoals())?.sodium.max).toBe(1500);

  await tab(page, 'Templates').click();
  await button(page, 'Apply').click();
  await expect(sheet(page)).toContainText('Apply <b>Cut</b>?');
  await sheet(page).getByRole('button', { name: 'Apply' }).click();
  await expect(page.getByText('"<b>Cut</b>" applied')).toBeVisible();
  await expect(button(page, /^Sodium/)).toContainText('2,300 mg');
  // Applying the template undoes the 1500 set after it was saved, on the server as well as on the
  // screen.
  await expect.poll(async () => (await storedGoals()).sodium.max).toBe(2300);
});

test('the goals screen is accessible', async ({ open }) => {
  // 500 kcal eaten against a maximum of 400 and fibre with an unmet minimum bring a goal that is
  // exceeded and one that is not reached into the check.
  const goals = { calories: { max: 400 }, fiber: { min: 30, isMin: true }, weight: { max: 70 } };
  const settings = { goals, calorieGoalMode: 'adaptive', wellnessEnabled: true };
  const { page } = await open('web', { days, settings });
  // The pause lets movement settle, and `part` limits the check to one selector, such as the open
  // dialog.
  const check = async (part: string) => {
    await page.waitForTimeout(500);
    await expectAccessible(page, part);
  };
  await go(page, 'Goals');
  await button(page, 'How it works').click();
  await check('main');
  await button(page, /^Protein/).click();
  await check('[role=dialog]');
  await page.keyboard.press('Escape');
  await page.setViewportSize({ width: 1440, height: 900 });
  await check('main');
});
