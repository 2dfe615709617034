/*
 * Checks what people enter for a day in the diary: water, exercise, notes, body measurements and
 * food against the goals of the week. The tests for water and exercise run once for each way of
 * using the app, the others in a browser. They act through the screen and then look at what was
 * kept, by reloading, by asking the server or, on a phone, by reading its database. Dates derive
 * from one day that is taken when the tests load.
 */
import type { Page } from '@playwright/test';
import { addDays, localDateStr } from '@/domain/dates';
import type { WaterLog } from '@/domain/records';
import { datesOfWeek } from '@/domain/week';
import { PhoneApp } from './apps';
import { expect, test, ways } from './journey';

const today = localDateStr(new Date());
const yesterday = addDays(today, -1);
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
/**
 * Sheets can lie over one another, and the last dialog in the page is taken as the top one.
 */
const sheet = (page: Page) => page.getByRole('dialog').last();

for (const way of ways)
  test(`water is added with a tap and can be corrected exactly (${way})`, async ({ open }) => {
    const app = await open(way, { settings: { waterUnit: 'oz' } });
    const { page } = app;
    await button(page, 'Log Water').click();
    // Three quick taps are three glasses.
    await sheet(page)
      .getByRole('button', { name: 'Small Bottle 8 fl oz' })
      .evaluate((glass: HTMLElement) => [1, 2, 3].forEach(() => glass.click()));
    // The clicks above happen within one call in the page, so each must build on the one before
    // even if nothing was drawn in between. Three times 250 ml are 750 ml or 25.4 fl oz; adding up
    // rounded glasses would give 24.
    await expect(sheet(page)).toContainText('25 fl oz / 68 fl oz');
    // The share comes from millilitres too: 750 of 2000 ml are 37.5%, shown as 38%. The rounded 25
    // of 68 ounces would give 37%.
    await expect(sheet(page)).toContainText('38%');

    // 250 ml show as 8 ounces. Opening the field without a change must not store 8 ounces.
    await sheet(page).getByTitle('Tap to edit').first().click();
    await page.keyboard.press('Enter');
    await sheet(page).getByTitle('Tap to edit').first().click();
    // Typing replaces the old number, which works only if the field opens with its content
    // selected.
    await page.keyboard.type('17');
    await page.keyboard.press('Enter');
    // 17 fl oz are 502.8 ml, stored as 503. With two glasses of 250 ml that makes 1003 ml, or 33.9
    // fl oz.
    await expect(sheet(page)).toContainText('34 fl oz / 68 fl oz');
    await sheet(page).getByTitle('Remove').last().click();
    await expect(sheet(page)).toContainText('25 fl oz / 68 fl oz');
    // A phone shows the water some milliseconds before it is in the database.
    if (app instanceof PhoneApp)
      await expect
        .poll(() =>
          app
            .query<{ water: string }>('SELECT water FROM diary')
            .map(({ water }) => JSON.parse(water).map(({ amount }: WaterLog) => amount)),
        )
        .toEqual([[503, 250]]);
    // Shows that the water was stored: 503 + 250 = 753 ml are still 25 fl oz.
    await app.reload();
    await expect(page.getByText('25 fl oz')).toBeVisible();
  });

for (const way of ways)
  test(`exercise gets an estimated energy, which people can correct (${way})`, async ({ open }) => {
    const settings = { diaryShowActivity: true, weight_kg: 70 };
    const app = await open(way, { settings });
    const { page } = app;
    await button(page, 'Tap to Add Activity').click();
    await button(page, 'Browse activity compendium').click();
    await button(page, /^Running 10/).click();
    await button(page, /^Running, 9.7 km\/h/).click();
    // The field must have the focus by itself, as the keys below go to whatever is focused.
    await expect(page.getByLabel('Duration')).toBeFocused();
    await page.keyboard.type('30');
    const energy = page.getByLabel('Calories Burned');
    // The estimate is 9.8 kcal per kilogram and hour: 9.8 * 70 kg * 0.5 h = 343.
    await expect(energy).toHaveValue('343');
    await energy.fill('300');
    await page.getByLabel('Duration').fill('60');
    // A number that somebody has typed wins over the estimate. A new calculation for 60 minutes
    // would have put 686 here.
    await expect(energy).toHaveValue('300');
    await page.keyboard.press('Enter');
    const group = page.getByRole('region', { name: 'Activity' });
    await expect(group).toContainText('60 min');
    await app.reload();
    // The sign is a real minus (−) and not a hyphen, so the text must be copied exactly.
    await expect(group.getByText('−300 kcal').first()).toBeVisible();

    await button(page, 'Actions for Running').click();
    await button(page, 'Delete').click();
    await expect(page.getByText('Activity removed')).toBeVisible();
    await expect(button(page, 'Tap to Add Activity')).toBeVisible();
  });

test('a note is saved on the day on which it was begun', async ({ open, server }) => {
  const { page } = await open('web');
  await button(page, 'Day Notes').click();
  await page.getByRole('textbox', { name: 'Day Notes' }).pressSequentially('Slept well');
  // Turns the day right after the last key, when the note may not be saved yet. A late save must
  // still go to the day on which the typing began.
  await button(page, 'Previous Day').click();
  await expect(page.getByText('Yesterday')).toBeVisible();
  await expect(page.getByText('Slept well')).toBeHidden();
  await expect
    .poll(async () => (await server.anybody.get(`/diary/${today}`)).notes)
    .toBe('Slept well');
  // Comes after the wait above, when the save is known to have happened. A day without notes may
  // have an empty text or none at all.
  expect((await server.anybody.get(`/diary/${yesterday}`)).notes || '').toBe('');
});

test('only measurements that were typed are saved', async ({ open, server }) => {
  const body_stats = { weight: 180, weight_unit: 'lb', waist: 30, hips: 40, lengths_unit: 'in' };
  const settings = { weightUnit: 'kg', lengthUnit: 'cm', bodyStatsOrder: ['waist', 'weight'] };
  const { page } = await open('web', { settings, days: [{ date: today, body_stats }] });
  const stats = async () => (await server.anybody.get(`/diary/${today}`)).body_stats;
  await button(page, 'Body Stats').click();
  // 180 lb are 81.65 kg. The field shows them rounded, and this rounded number must not find its
  // way back into the diary.
  await expect(page.getByLabel('Weight (kg)')).toHaveValue('81.6');
  const fields = page.getByRole('dialog').getByRole('textbox');
  // The setting lists the waist before the weight, and the form must follow it.
  await expect(fields.first()).toHaveAccessibleName('Waist (cm)');
  await page.getByLabel('Waist (cm)').fill('thin');
  await button(page, 'Save').click();
  await expect(page.getByText('Enter a number.')).toBeVisible();
  await page.getByLabel('Waist (cm)').fill('77');
  await page.getByLabel('Weight (kg)').fill('824');
  await button(page, 'Save').click();
  await expect(page.getByText('Enter a weight from 20kg to 650kg.')).toBeVisible();
  // Typing the number that was shown at first counts as no change, so the weight stays at 180 lb.
  // Converting it back would store 179.9.
  await page.getByLabel('Weight (kg)').fill('81.6');
  await button(page, 'Save').click();
  await expect(page.getByText('Body stats saved')).toBeVisible();
  // All lengths of a day share one unit. As the waist was typed in centimetres, the untouched hips
  // must be converted as well: 40 in * 2.54 = 101.6 cm.
  await expect
    .poll(stats)
    .toEqual({ weight: 180, weight_unit: 'lb', waist: 77, hips: 101.6, lengths_unit: 'cm' });
});

test('the week shows each day with its own goal', async ({ open }) => {
  const eaten = (date: string, calories: number) => ({
    date,
    items: [{ uuid: date, meal: 0, name: 'Food', nutrition: { calories } }],
  });
  // One goal for each weekday, all equal, so the result is the same on whichever day the test
  // runs.
  const goals = { calories: { sharedGoal: false, days: [0, 1, 2, 3, 4, 5, 6].map(() => 2400) } };
  const { page } = await open('web', { settings: { goals }, days: [eaten(today, 2400)] });
  await page.setViewportSize({ width: 1440, height: 900 });
  const shown = page.getByRole('navigation', { name: 'Week strip' });
  // Reaching the goal exactly, 2,400 of 2,400, counts as on it and not as over it.
  await expect(shown.locator('[aria-current=date]')).toHaveClass(/\bon\b/);
  await expect(shown.locator('[aria-current=date]')).toContainText('2,400');

  // Not everybody can tell the colours apart.
  await button(page, 'Quick calories for Breakfast').click();
  await page.getByLabel('Energy').fill('600');
  await button(page, /^Add$/).click();
  // 2,400 + 600 = 3,000 is over the goal. The button's name has to say so in words.
  await expect(shown.getByRole('button', { name: /3,000.*Over the goal/ })).toBeVisible();
});

test('pointing at a day of the week shows its totals @chromium', async ({ browser, server }) => {
  // Takes a day other than today, so the number 370 can't come from the diary that is open.
  await server.fill({
    days: [
      {
        date: datesOfWeek(today).find((date) => date !== today)!,
        items: [{ uuid: 'a', meal: 0, name: 'Oats', nutrition: { calories: 370 } }],
      },
    ],
  });
  // Pointing needs a mouse, so the test makes its own context without touch, and closes it at the
  // end.
  const context = await browser.newContext({
    hasTouch: false,
    viewport: { width: 1440, height: 900 },
  });
  const page = await context.newPage();
  await page.goto(server.url);
  const day = page.getByRole('button', { name: /370/ }).first();
  await day.hover();
  const card = page.getByText('370 kcal').last();
  await expect(card).toBeVisible();
  const { x, y, width, height } = (await card.boundingBox())!;
  // Runs in the page and returns the text of the uppermost element at a point. An element can
  // count as visible while another one covers it; the centre of the card shows whether that is so.
  const isOnTop = ([x, y]: number[]) => document.elementFromPoint(x!, y!)?.textContent;
  expect(await page.evaluate(isOnTop, [x + width / 2, y + height / 2])).toContain('370');
  await context.close();
});
