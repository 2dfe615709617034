/*
 * Checks that numbers are read, converted and coloured alike across the diary, the goals and the
 * week strip. German number formats meet an English interface here, so a point groups thousands
 * and a comma marks decimals. The tests seed foods or days with round figures, change them through
 * sheets, and compare the totals or colours on several screens.
 */
import type { Page } from '@playwright/test';
import { localDateStr } from '@/domain/dates';
import { datesOfWeek } from '@/domain/week';
import { expect, test, ways } from './journey';

// A German phone whose person has kept the app in English.
test.use({ locale: 'de-DE' });

const today = localDateStr(new Date());
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
/**
 * Sheets can lie on top of each other; the last one is the one in front.
 */
const sheet = (page: Page) => page.getByRole('dialog').last();
const meal = (page: Page, name: string) => page.getByRole('region', { name });
/**
 * Counted in pieces with no weight, which is what the change to grams below stumbles over.
 */
const egg = { name: 'Egg', portion: 1, unit: 'piece', nutrition: { calories: 78 } };

/**
 * Waits for the heading of the new screen, so the next step can't act on the old one.
 */
async function go(page: Page, name: 'Diary' | 'Goals') {
  await page.getByRole('navigation', { name: 'Main navigation' }).getByText(name).click();
  await expect(page.getByRole('heading', { level: 1, name })).toBeVisible();
}
async function chooseUnit(page: Page, unit: string) {
  await sheet(page).getByRole('combobox', { name: 'Unit' }).click();
  await page.getByRole('option', { name: unit }).first().click();
}

for (const way of ways)
  test(`typed thousands and pieces are understood as people mean them (${way})`, async ({
    open,
  }) => {
    const { page } = await open(way, { foods: [egg], settings: { language: 'en' } });
    await button(page, 'Quick calories for Breakfast').click();
    const energy = sheet(page).getByLabel('Energy');
    // Typed key by key, because the field judges the number as it grows. Four digits after the
    // point can't be a group of thousands, so the text is left as it is.
    await energy.pressSequentially('1.2345');
    await expect(energy).toHaveValue('1.2345');
    await energy.fill('');
    // Three digits after the point are a group: 1.200 means 1200 and not 1.2.
    await energy.pressSequentially('1.200');
    await expect(energy).toHaveValue('1200');
    await page.keyboard.press('Enter');
    await expect(meal(page, 'Breakfast')).toContainText(/1.200 kcal/);

    await button(page, 'Log Water').click();
    await button(page, 'Custom').click();
    // Goes to the field that has the focus after Custom; the line break confirms it. 1.500 has to
    // count as 1500 ml.
    await page.keyboard.type('1.500\n');
    await expect(sheet(page)).toContainText('1.500 ml / 2.000 ml');
    await page.keyboard.press('Escape');

    await button(page, 'Add food to Lunch').first().click();
    await button(page, /^Egg/).click();
    await expect(sheet(page).getByLabel('Serving Size')).toHaveValue('1');
    await chooseUnit(page, 'gram');
    // Without a known weight 60 g can't be turned into pieces, so the sheet has to say what it
    // counts instead of reckoning with 60 pieces.
    await sheet(page).getByLabel('Serving Size').fill('60');
    await expect(sheet(page)).toContainText(
      "We don't know what 1 piece weighs, so this counts as 1 piece.",
    );
    await chooseUnit(page, 'slice');
    // The 60 belonged to grams and must not become 60 slices.
    await expect(sheet(page).getByLabel('Serving Size')).toHaveValue('1');
    await sheet(page).getByLabel('Number of Servings').fill('1,5');
    await button(page, 'Add to Diary').click();
    // One and a half servings of 78 kcal make 117, with the comma read as a decimal sign.
    await expect(meal(page, 'Lunch')).toContainText(/1,5 slice.*117 kcal/);

    await go(page, 'Goals');
    await page.getByRole('tab', { name: 'All Fields' }).click();
    await button(page, /^Calories/).click();
    await page.keyboard.type('2.000\n');
    await expect(sheet(page)).toBeHidden();
    // 1200 from the quick entry and 117 from the egg make 1317, so both readings have to be right
    // for this total.
    await expect(page.getByRole('region', { name: 'Nutrients' })).toContainText(
      '1.317 / 2.000 kcal',
    );
  });

test('a day with one and a half times the goal is red on every screen', async ({ open }) => {
  const settings = { language: 'en', goals: { calories: { max: 2000 } } };
  const items = [
    { uuid: 'a', meal: 0, name: 'Feast', quantity: 1, nutrition: { calories: 3000, fat: 100 } },
  ];
  const { page } = await open('web', { days: [{ date: today, items }], settings });
  // Lets the browser resolve the danger colour on a passing element, because computed styles give
  // colours in a resolved form that the variable's name wouldn't equal. The element has to be in
  // the document for that. Rings are drawn with a stroke and bars with a background, so either may
  // match.
  const isRed = (element: Element) => {
    const danger = document.createElement('i');
    danger.style.color = 'var(--danger)';
    document.body.append(danger);
    const red = getComputedStyle(danger).color;
    danger.remove();
    const { stroke, backgroundColor } = getComputedStyle(element);
    return stroke === red || backgroundColor === red;
  };
  const dock = page.getByRole('region', { name: 'Nutrition summary' });
  await expect(dock).toContainText('3.000 kcal');
  // 3000 of 2000 is 150%, but the bar's title stops at 100%. The colour is what tells the day
  // apart from one that just meets its goal.
  expect(await dock.getByTitle('Calories: 100%').locator('span').evaluate(isRed)).toBe(true);
  await button(page, 'Nutrition Summary').first().click();
  const ring = sheet(page).locator('circle[stroke="var(--danger)"]');
  expect(await ring.evaluate(isRed)).toBe(true);
  await page.keyboard.press('Escape');

  // The week strip needs a wide window.
  await page.setViewportSize({ width: 1440, height: 900 });
  const strip = page.getByRole('navigation', { name: 'Week strip' });
  const bar = strip.locator('[aria-current] .bar span');
  // Polled, so that a colour that settles a little later still counts.
  await expect.poll(() => bar.evaluate(isRed)).toBe(true);
});

test('a day keeps its extra energy from exercise while another day is shown', async ({ open }) => {
  const items = [{ uuid: 'a', meal: 0, name: 'Feast', quantity: 1, nutrition: { calories: 2300 } }];
  const { page } = await open('web', {
    days: [{ date: today, items }],
    settings: {
      language: 'en',
      diaryShowActivity: true,
      calorieAdjustFromActivity: true,
      goals: { calories: { max: 2000 } },
    },
  });
  await page.setViewportSize({ width: 1440, height: 900 });
  // The date may be undefined because find can come back empty; no element would match then, and
  // the test would fail at the click.
  const inStrip = (date?: string) => page.locator(`[data-date="${date}"] > button`).first();
  const day = inStrip(today);
  // 2300 is above the goal of 2000. The 400 burned below raise it to 2400, and the same day is
  // then within its goal.
  await expect(day).toContainClass('over');
  await button(page, 'Tap to Add Activity').first().click();
  await sheet(page).getByLabel('Activity').first().fill('Swim');
  await sheet(page).getByLabel('Calories Burned').fill('400');
  await page.keyboard.press('Enter');
  await expect(day).toContainClass('on');
  // Takes the first day of the week that isn't today, so the test works on whatever weekday it
  // runs.
  const other = inStrip(datesOfWeek(today).find((date) => date !== today));
  await other.click();
  await expect(other).toHaveAttribute('aria-current', 'date');
  // Loading the other day must be finished, since its arrival is what could make today lose the
  // 400 again and fall back to "over".
  await page.waitForLoadState('networkidle');
  await expect(day).toContainClass('on');
});
