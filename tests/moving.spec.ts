/*
 * Checks what can be done with entries that are already in the diary: copying, moving, replacing,
 * deleting, dragging, splitting and summing them up, and closing their day. Days are seeded
 * through `open`, mostly with entries that `food` and `eaten` put on today, then changed through
 * action sheets and confirmation dialogs. The result is read from the page, and in several tests
 * from the server too, where a write may arrive later than the screen shows it. Meals are numbers
 * in the records and names on the page: 0 to 3 stand for Breakfast, Lunch, Dinner and Snacks.
 */
import type { Page } from '@playwright/test';
import { dateToText } from '@/domain/date-text';
import { addDays, localDateStr } from '@/domain/dates';
import type { DiaryDay, DiaryItem } from '@/domain/records';
import { expect, test, ways } from './journey';
import type { TestServer } from './server';

const today = localDateStr(new Date());
const tomorrow = addDays(today, 1);

/**
 * The name is also the uuid, so names must differ within a day, and a test can refer to an entry
 * by its name where a uuid is needed.
 */
const food = (name: string, more: Partial<DiaryItem> = {}): DiaryItem => ({
  uuid: name,
  meal: 0,
  name,
  nutrition: { calories: 100, proteins: 5, sodium: 10 },
  ...more,
});
const eaten = (...items: DiaryItem[]) => ({ date: today, items });

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const meal = (page: Page, name: string) => page.getByRole('region', { name, exact: true });
/**
 * Takes the last dialog, as a sheet can open on top of another. The name is exact, so that 'Copy'
 * doesn't match a longer label.
 */
const inSheet = (page: Page, name: string) =>
  page.getByRole('dialog').last().getByRole('button', { name, exact: true });
const confirm = (page: Page, name: string) =>
  page.getByRole('alertdialog').getByRole('button', { name }).click();
/**
 * `of` is the label of the button that opens the sheet, and `action` the exact label of the button
 * inside it.
 */
const choose = async (page: Page, of: string, action: string) => {
  await button(page, of).click();
  await inSheet(page, action).click();
};
const dayOn = (server: TestServer, date: string): Promise<DiaryDay> =>
  server.anybody.get(`/diary/${date}`);
const namesOn = async (server: TestServer, date: string) =>
  (await dayOn(server, date)).items.map(({ name }) => name);

for (const way of ways)
  test(`a meal can be copied to another day, moved and cleared (${way})`, async ({ open }) => {
    const days = [
      eaten(...['Oats', 'Milk', 'Plum'].map((name) => food(name))),
      { date: tomorrow, items: [food('Soup', { meal: 1 })] },
    ];
    const { page } = await open(way, { days });
    // On a phone the entry arrives with the next sync.
    await expect(meal(page, 'Breakfast')).toContainText('Plum', { timeout: 30_000 });
    await choose(page, 'Meal actions for Breakfast', 'Copy');
    await page.getByLabel('Date').fill(tomorrow);
    await page.getByLabel('Meal', { exact: true }).selectOption('Lunch');
    // The first Copy opened the form with the date and the meal; this one carries it out.
    await inSheet(page, 'Copy').click();
    await expect(
      page.getByText(`Copied 3 items to Lunch on ${dateToText(tomorrow, 'US')}`),
    ).toBeVisible();

    // Breakfast still has its three entries to move, which shows that copying took nothing away.
    await choose(page, 'Meal actions for Breakfast', 'Move Items to…');
    await inSheet(page, 'Snacks').click();
    await expect(page.getByText('Moved 3 items to Snacks')).toBeVisible();
    await choose(page, 'Meal actions for Snacks', 'Clear All Items');
    await confirm(page, 'Clear');
    await expect(page.getByText('Cleared 3 items from Snacks')).toBeVisible();
    // One hint for each of the four meals means that the whole day is empty.
    await expect(page.getByText('Tap to add food')).toHaveCount(4);

    await button(page, 'Next Day').click();
    // Soup was there before the copy, so the three copies have to join it and not replace it.
    for (const name of ['Soup', 'Oats', 'Milk', 'Plum'])
      await expect(meal(page, 'Lunch')).toContainText(name);
  });

test('a meal that is saved from the diary has the energy of its entries', async ({
  open,
  server,
}) => {
  const { page } = await open('web', { days: [eaten(food('Oats'), food('Milk'))] });
  await choose(page, 'Meal actions for Breakfast', 'Save as Meal…');
  // The name is typed with bare keys, which would be lost if the field didn't have the focus yet.
  await expect(page.getByLabel('Meal Name')).toBeFocused();
  await page.keyboard.type('Usual');
  await page.keyboard.press('Enter');
  await expect(page.getByText('Saved "Usual" to Meals')).toBeVisible();
  expect(await server.anybody.get('/meals')).toMatchObject([
    { name: 'Usual', nutrition: { calories: 200 }, items: [{ name: 'Oats' }, { name: 'Milk' }] },
  ]);
});

test('an entry is replaced by the food that is chosen for it, and only that entry @chromium', async ({
  open,
  server,
}) => {
  const foods = [{ name: 'Tofu', nutrition: { calories: 80 } }];
  // The times are an hour apart, so the order of the two entries is fixed and the place of the
  // replacement can be checked.
  const [egg, tea] = ['07', '08'].map((hour) => `${today}T${hour}:00:00.000Z`);
  const items = [food('Egg', { addedAt: egg }), food('Tea', { addedAt: tea })];
  const { page } = await open('web', { foods, days: [eaten(...items)] });
  await choose(page, 'Actions for Egg', 'Replace');
  await expect(button(page, /^Tofu/)).toBeVisible();
  // Going back without choosing a food must leave the entry as it was.
  await page.goBack();
  await expect(meal(page, 'Breakfast')).toContainText('Egg');

  await choose(page, 'Actions for Egg', 'Replace');
  await expect(button(page, /^Tofu/)).toBeVisible();
  // Which entry is to be replaced has to survive a reload of the list of foods.
  await page.reload();
  await button(page, /^Tofu/).click();
  // This is the server's growing list of requests, not a copy. Its length before the tap marks
  // where the requests of the replacement begin.
  const { requests } = server.faults;
  const before = requests.length;
  await button(page, 'Add to Diary').click();
  await expect(page.getByText('Item replaced')).toBeVisible();
  await expect(meal(page, 'Breakfast')).not.toContainText('Egg');
  // Tofu stands where Egg was, before Tea, and not at the end.
  expect(await namesOn(server, today)).toEqual(['Tofu', 'Tea']);
  // The old entry goes and the new one comes in a single write, so there is no moment when the
  // server has both or neither.
  expect(requests.slice(before).filter(({ method }) => method === 'PUT')).toHaveLength(1);
});

test('selected entries are deleted, also if another device changes the day, and come back if that fails', async ({
  open,
  server,
}) => {
  const items = ['Oats', 'Milk', 'Plum', 'Tea'].map((name) => food(name));
  const { page } = await open('web', { days: [eaten(...items)] });
  // The entry whose sheet was used is selected from the start, so one more tap makes two.
  await choose(page, 'Actions for Milk', 'Select Multiple');
  await button(page, /^Plum/).click();
  await expect(page.getByRole('heading', { name: '2 selected' })).toBeVisible();
  // Stands for another device that deletes Oats while the page has a selection open. The deletion
  // is named by uuid in addition to leaving the entry out.
  await server.anybody.put(`/diary/${today}`, {
    items: items.slice(1),
    deleted_uuids: { items: ['Oats'], water: [] },
  });

  // Set only after the write of the other device, so that it is the page's own deletion that
  // fails.
  const heal = server.faults.answer('PUT /api/diary/:date', 400, { error: 'Not like this.' });
  await button(page, 'Delete Selected').click();
  await confirm(page, 'Delete');
  await expect(page.getByText('Not like this.')).toBeVisible();
  // The selection is still there after the failure, so the same deletion can be tried again
  // without choosing anew.
  await expect(page.getByRole('heading', { name: '2 selected' })).toBeVisible();
  heal();
  await button(page, 'Delete Selected').click();
  await confirm(page, 'Delete');
  await expect(page.getByText('2 items removed')).toBeVisible();
  await expect(page.getByRole('heading', { name: 'Diary' })).toBeVisible();
  // Milk and Plum are gone by the page's deletion and Oats by the other device's. The page's write
  // must not bring Oats back.
  expect(await namesOn(server, today)).toEqual(['Tea']);
});

test('closing a day asks once about skipped meals', async ({ open }) => {
  // Meals 0 and 2 have entries, so the question has to name the other two, Lunch and Snacks.
  const days = [eaten(food('Oats'), food('Soup', { meal: 2 }))];
  const settings = { diaryShowCompletion: true };
  const { page } = await open('web', { days, settings });
  await expect(page.getByText('2 of 4 meals logged')).toBeVisible();
  // A locator looks for its element whenever it is used, so this one also works after the day has
  // been reopened.
  const close = button(page, 'Mark Day Complete');
  await close.click();
  await expect(page.getByRole('alertdialog')).toContainText('skipped: Lunch, Snacks.');
  // Before that, a tap on it counts as the second half of a double tap.
  await page.waitForTimeout(500);
  await confirm(page, 'Keep Open');
  await close.click();
  await confirm(page, 'Close Anyway');
  await expect(page.getByText(/Closed at \d/)).toBeVisible();
  await page.getByTitle('Jump to Date').click();
  await expect(page.getByRole('dialog').getByLabel(/, completed$/)).toHaveCount(1);
  await page.keyboard.press('Escape');

  // The question was answered with Close Anyway before, so closing the reopened day must work
  // without a dialog.
  await button(page, 'Reopen').click();
  await page.waitForTimeout(500);
  await close.click();
  await expect(page.getByText(/Closed at \d/)).toBeVisible();
  await page.waitForTimeout(500);
  await button(page, 'Reopen').click();
  // The other two have been marked as skipped.
  await button(page, 'Mark Breakfast complete').click();
  await expect(button(page, 'Unmark Breakfast complete')).toBeVisible();
  // Dinner is the last meal that was still open, so marking it closes the day without a tap on the
  // close button.
  await button(page, 'Mark Dinner complete').click();
  await expect(page.getByText('All meals marked; day closed automatically')).toBeVisible();
  await expect(page.getByRole('img', { name: 'Day marked complete' })).toBeVisible();
});

test('with a mouse entries can be dragged to another meal, and meals to another day @chromium', async ({
  open,
  server,
}) => {
  const { page } = await open('web', { days: [eaten(food('Oats'), food('Milk'))] });
  await page.setViewportSize({ width: 1440, height: 900 });
  // The code that reacts to this is loaded after the first screen.
  await expect(async () => {
    // Until that code has loaded, a drag has no effect, so it is repeated until Milk shows up in
    // Dinner. The short timeout keeps a failed attempt from using up the time for the next one.
    await button(page, /^Milk/).dragTo(meal(page, 'Dinner'));
    await expect(meal(page, 'Dinner')).toContainText('Milk', { timeout: 500 });
  }).toPass();
  await expect(meal(page, 'Breakfast')).toContainText('Oats');
  // The screen can be ahead of the server, hence the poll. Milk is the second entry, and 2 is
  // Dinner.
  await expect.poll(async () => (await dayOn(server, today)).items[1]?.meal).toBe(2);

  // Takes yesterday, or tomorrow if today is a Sunday. The day then lies in the same week as
  // today, counted from Sunday to Saturday.
  const other = addDays(today, new Date().getDay() ? -1 : 1);
  const shown = dateToText(other, 'US');
  await page
    .getByRole('heading', { name: 'Dinner' })
    .dragTo(page.getByTitle(`diary to ${shown}`).first());
  await inSheet(page, 'Copy').click();
  await expect(page.getByText(`Copied 1 item to Dinner on ${shown}`)).toBeVisible();
});

test('a recipe in the diary shows its ingredients as soon as it is split', async ({
  open,
  server,
}) => {
  const items = [{ name: 'Beef', portion: 100, nutrition: { calories: 200 } }];
  const stew = { name: 'Stew', is_recipe: 1, items, portion: 100, unit: 'g', servings: 1 };
  const { id } = await server.anybody.post('/meals', { ...stew, nutrition: { calories: 200 } });
  // The entry points to the recipe just posted, so it can only be made once the server has given
  // the id.
  const entry = food('Stew', { id, food_server_id: id, is_recipe: 1, portion: 100, unit: 'g' });
  const { page } = await open('web', { days: [eaten(entry, food('Tea'))] });
  await button(page, 'Actions for Tea').click();
  // The sheet must be open before the next line, as a count of 0 would also be true of a sheet
  // that hasn't appeared.
  await expect(inSheet(page, 'Delete')).toBeVisible();
  await expect(inSheet(page, 'Split Recipe')).toHaveCount(0);
  await page.keyboard.press('Escape');
  await choose(page, 'Actions for Stew', 'Copy');
  await inSheet(page, 'Copy').click();
  await expect(page.getByText('Copied to Breakfast')).toBeVisible();
  // There are two entries named Stew after the copy, and the last one is split.
  await button(page, 'Actions for Stew').last().click();
  await inSheet(page, 'Split Recipe').click();
  await expect(button(page, 'Edit Beef')).toBeVisible();
});

test('the nutrition summary shows which foods a nutrient came from', async ({ open }) => {
  // The sodium adds up to 1 + 2 + … + 7 = 28 mg. Odd numbers go to Lunch, which gets 1 + 3 + 5 + 7
  // = 16 mg from 4 items.
  const items = [1, 2, 3, 4, 5, 6, 7].map((number) =>
    food(`Food ${number}`, { meal: number % 2, nutrition: { calories: 10, sodium: number } }),
  );
  const { page } = await open('web', { days: [eaten(...items)] });
  await button(page, 'Nutrition Summary').click();
  const sheet = page.getByRole('dialog');
  await sheet.getByRole('button', { name: /^Sodium\s+28 mg/ }).click();
  // Five foods are listed at first. The two held back are those with the least sodium, 1 + 2 = 3
  // mg, as the button below says.
  await expect(sheet.getByText(/^Food \d/)).toHaveCount(5);
  await sheet.getByRole('button', { name: /^\+ 2 more items.*3 mg/ }).click();
  await expect(sheet.getByText(/^Food \d/)).toHaveCount(7);
  await page.keyboard.press('Escape');

  await button(page, 'Show Lunch nutrition totals').click();
  await expect(sheet).toContainText('Lunch totals');
  await expect(sheet).toContainText(/Sodium\s+16 mg/);
  await expect(sheet).toContainText('4 items');
});
