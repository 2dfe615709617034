/*
 * Drives the meal and recipe editor in a browser page and compares what it shows with what the
 * server has stored. `open` gives a page seeded with foods or settings; the tests then work
 * through roles and labels, as a user would, and wait for what appears. Tests about an existing
 * recipe post it to the server and open it by its id, while the others build one up in an empty
 * editor. Server faults have to be set before the action that should meet them, and can be lifted
 * by calling the function they return.
 */
import type { Page } from '@playwright/test';
import type { FoodDraft, Meal, MealDraft } from '@/domain/records';
import { PANVELO_TOKENS } from '../dev/services/recipes';
import { expect, test, ways } from './journey';
import { draftHolds } from './keepsakes';
import { expectAccessible } from './support/accessible';

/**
 * The energy is for 100 g unless `more` says otherwise. `more` is spread last, so a `nutrition` in
 * it replaces the whole object and is not merged with the calories.
 */
const food = (name: string, calories: number, more: Partial<FoodDraft> = {}): FoodDraft => ({
  name,
  portion: 100,
  unit: 'g',
  nutrition: { calories },
  ...more,
});
/**
 * The totals expected below come from these numbers, so changing one means changing them too: 77
 * for Potatoes alone, 64 for Milk alone.
 */
const foods = [food('Beef', 250), food('Milk', 64, { nutrition_basis: 'g' }), food('Potatoes', 77)];
/**
 * The numbers agree with each other: 2 × 250 + 300 = 800 kcal and 2 × 100 + 300 = 500 g, which for
 * 2 servings gives the 400 kcal and 250 g of one serving.
 */
const stew: MealDraft = {
  name: 'Stew',
  is_recipe: true,
  servings: 2,
  portion: 250,
  unit: 'g',
  nutrition: { calories: 400 },
  items: [
    { ...food('Beef', 250), quantity: 2 },
    { ...food('Potatoes', 300, { portion: 300 }), quantity: 1 },
  ],
};

/**
 * A string matches any part of the name and ignores case, so 'Add' also finds 'Add Recipe'. That
 * is why callers use `first()` or a pattern that starts with ^ where several buttons could match.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const title = (page: Page, name: string) => page.getByRole('heading', { level: 1, name });
const sheet = (page: Page) => page.getByRole('dialog').last();
const tick = (page: Page, name: string) => button(page, `Select ${name}`).click();
/**
 * Only the hash changes, so the page is not loaded again. An empty id opens the editor for a new
 * meal.
 */
const openMeal = (page: Page, id: number | string) =>
  page.evaluate((meal) => (location.hash = `#/meal-editor/${meal}`), id);
const save = (page: Page) => page.getByRole('button', { name: 'Save', exact: true }).click();

/**
 * Leaves the editor open with the name typed in and nothing saved yet.
 */
async function newRecipe(page: Page, name: string) {
  await page.evaluate(() => (location.hash = '#/foods'));
  await page.getByRole('tab', { name: 'Recipes' }).click();
  await button(page, 'Add Recipe').click();
  // Keys go to whatever has the focus, so typing must wait until the field has it.
  await expect(page.getByLabel('Name *')).toBeFocused();
  await page.keyboard.type(name);
}

for (const way of ways)
  test(`a meal is put together once, and a serving of it is logged (${way})`, async ({ open }) => {
    const { page } = await open(way, { foods });
    await newRecipe(page, 'Sunday stew');
    await button(page, 'Add').first().click();
    await tick(page, 'Potatoes');
    await tick(page, 'Beef');
    await button(page, 'Add selected').click();
    // The first field belongs to Potatoes, which were ticked first; Beef keeps its 100 g. The
    // whole recipe then weighs 1000 g, and a third of it 333.3 g.
    await sheet(page).getByLabel('Serving Size').first().fill('900');
    await button(page, 'Add 2 Ingredients').click();
    await page.getByLabel('Makes').fill('3');
    await expect(page.getByText('333.3g')).toBeVisible();
    await save(page);
    await button(page, /^Sunday stew/).waitFor();

    await page.evaluate(() => (location.hash = '#/foods?pick=1&meal=1'));
    await page.getByRole('tab', { name: 'Recipes' }).click();
    await button(page, /^Sunday stew/).click();
    await expect(sheet(page).getByLabel('Serving Size')).toHaveValue('333.3');
    await button(page, 'Add to Diary').click();
    await expect(page.getByText('Added to diary')).toBeVisible();
    await page.evaluate(() => (location.hash = '#/'));
    // 900 g of Potatoes have 693 kcal and 100 g of Beef 250, together 943, so one of 3 servings
    // has 314. The s flag lets the dot also match line breaks between the two numbers.
    await expect(page.getByRole('region', { name: 'Lunch' })).toContainText(/333.3g.*314/s);
  });

test('a phone shows the foods that its first sync brings while ingredients are chosen', async ({
  open,
  server,
}) => {
  // Has to be held before the phone opens, or its first sync could be over before the list of
  // foods is on the screen.
  const goOn = server.faults.hold('GET /api/sync/pull');
  const { page } = await open('phone with server', { foods });
  await openMeal(page, '');
  await button(page, 'Add').first().click();
  // The list is now open while the foods are still held back, so they have to appear in it without
  // being asked for again.
  await expect(button(page, 'Add Food')).toBeVisible();
  goOn();
  await expect(button(page, 'Select Potatoes')).toBeVisible();
});

test('after a reload a recipe is still a recipe, with all its ingredients', async ({ open }) => {
  const { page } = await open('web', { foods });
  await newRecipe(page, 'Gratin');
  await button(page, 'Add').first().click();
  await button(page, /^Potatoes/).click();
  await sheet(page).getByRole('button', { name: 'Add Ingredient' }).click();
  // Without this wait the reload could come before the draft has been kept, and the ingredient
  // would be missing for the wrong reason.
  await draftHolds(page, 'Potatoes');
  await page.reload();
  await expect(title(page, 'New Recipe')).toBeVisible();
  await expect(page.getByText('77 kcal · 1 item')).toBeVisible();
  await button(page, 'Discard').click();
  await expect(page.getByText('No ingredients yet')).toBeVisible();
});

test('a missing ingredient can be added as a new food, and the meal waits for it', async ({
  open,
}) => {
  const { page } = await open('web');
  await openMeal(page, '');
  await page.getByLabel('Name *').fill('Toast');
  await button(page, 'Add').first().click();
  await page.getByRole('searchbox').fill('Rye bread');
  await button(page, 'Add Food').click();
  await page.getByLabel(/^Calories/).fill('210');
  await save(page);
  // Saving the food leads back to the meal, whose name was typed before the detour and was never
  // saved.
  await expect(page.getByLabel('Name *')).toHaveValue('Toast');
  await button(page, 'Add').first().click();
  await button(page, /^Rye bread/).click();
  await sheet(page).getByRole('button', { name: 'Add Ingredient' }).click();
  await expect(page.getByText('210 kcal · 1 item')).toBeVisible();
});

test('ingredients of a recipe can be changed, moved and removed', async ({ open, server }) => {
  const { page } = await open('web', { foods });
  const { id } = (await server.anybody.post('/meals', stew)) as Meal;
  await openMeal(page, id);
  const rows = page.getByRole('listitem');
  // A list of patterns also checks the number of rows and their order. Beef shows its quantity
  // multiplied out: 2 × 100 g and 2 × 250 kcal.
  await expect(rows).toHaveText([/Beef.*200g.*500/s, /Potatoes.*300g.*300/s]);
  await expectAccessible(page);

  await button(page, /^Edit ingredient Beef/).click();
  // Saving the sheet unchanged must not apply the quantity a second time, which would turn 200 g
  // into 400 g.
  await button(page, 'Save Changes').click();
  await expect(rows.first()).toHaveText(/Beef.*200g.*500/s);
  await button(page, 'Move Beef').press('ArrowDown');
  await expect(rows).toHaveText([/Potatoes/, /Beef/]);
  await button(page, 'Remove ingredient Potatoes').click();
  await expect(page.getByLabel('Total weight')).toHaveValue('200');
  await save(page);
  await expect(page.getByText('Saved', { exact: true })).toBeVisible();
  const meal = await server.anybody.get(`/meals/${id}`);
  // Only Beef is left, with 200 g and 500 kcal. Divided by the 2 servings, that is 100 g and 250
  // kcal.
  expect(meal).toMatchObject({ portion: 100, servings: 2, nutrition: { calories: 250 } });
  // The edited ingredient is stored as one portion of 200 g instead of two of 100 g.
  expect(meal.items).toMatchObject([{ name: 'Beef', portion: 200, quantity: 1 }]);
});

test('a shared ingredient is copied to the person’s foods, and their own one stays the same food', async ({
  open,
  server,
}) => {
  const ann = await server.signUp('ann');
  const { id } = await ann.post('/foods', food('Saffron', 310));
  await ann.call('PATCH', `/foods/${id}/share`, { visibility: 'group' });
  const { page } = await open('web', { account: 'bob', foods });
  await openMeal(page, '');
  await expect(page.getByLabel('Name *')).toBeVisible();
  await button(page, 'Add').first().click();
  await tick(page, 'Beef');
  await button(page, 'From Others').click();
  await tick(page, 'Saffron');
  await button(page, 'Add selected').click();
  await button(page, 'Add 2 Ingredients').click();
  await expect(page.getByText('560 kcal · 2 items')).toBeVisible();
  // Fetched inside the page, so that the request carries bob's session and returns his foods.
  const names = await page.evaluate(async () =>
    ((await (await fetch('/api/foods')).json()) as { name: string }[]).map(({ name }) => name),
  );
  // Saffron has been added to his list, and Beef is there once, so choosing his own food made no
  // copy. The names are sorted because their order doesn't matter here.
  expect(names.toSorted()).toEqual(['Beef', 'Milk', 'Potatoes', 'Saffron']);
});

test('saving a meal several times after errors makes one meal, with the last changes', async ({
  open,
  server,
}) => {
  const { page } = await open('web', { foods });
  await openMeal(page, '');
  await page.getByLabel('Name *').fill('Brunch');
  await save(page);
  await expect(page.getByText('Please add at least one ingredient')).toBeVisible();
  await button(page, 'Add').first().click();
  await button(page, /^Milk/).click();
  await sheet(page).getByRole('button', { name: 'Add Ingredient' }).click();
  // This fault stays set when the one for POST is healed, so the second failure below has to come
  // from the PUT.
  server.faults.answer('PUT /api/meals/:id', 400, { error: 'Not now' }, 1);
  const heal = server.faults.answer('POST /api/meals', 400, { error: 'Not now' });
  await save(page);
  await expect(page.getByText('Save failed: Not now')).toBeVisible();
  heal();
  await page.getByLabel('Name *').fill('Late brunch');
  await save(page);
  // The first message is still on the page, so only a count of two proves that the second save has
  // failed as well.
  await expect(page.getByText('Save failed: Not now')).toHaveCount(2);
  await page.getByLabel('Name *').fill('Later brunch');
  await save(page);
  await expect(page.getByText('Saved', { exact: true })).toBeVisible();
  // An array is compared with its length, so a second meal left over from a failed attempt would
  // fail this.
  expect(await server.anybody.get('/meals')).toMatchObject([
    { name: 'Later brunch', nutrition: { calories: 64 } },
  ]);
});

test('an editor that can’t read its recipe doesn’t offer a new one', async ({ open, server }) => {
  const { page } = await open('web');
  const { id } = (await server.anybody.post('/meals', stew)) as Meal;
  const heal = server.faults.answer('GET /api/meals/:id', 500, { error: 'Not now' });
  await openMeal(page, id);
  await expect(page.getByText('Not now')).toBeVisible();
  heal();
  await button(page, 'Retry').click();
  await expect(title(page, 'Edit Recipe')).toBeVisible();
});

test.describe('a recipe from Panvelo', () => {
  // The address is a script and not a web page, and the test expects no link to the original for
  // it. The fields after the spread add the origin to a plain stew.
  const linked = (number: number, updated_at: string) => ({
    ...stew,
    source_app: 'panvelo',
    source_external_id: `recipe:${number}`,
    source_url: 'javascript:alert(1)',
    client_now: new Date().toISOString(),
    updated_at,
  });

  test('can be refreshed when it has changed there, and keeps its values from there', async ({
    open,
    server,
  }) => {
    const settings = {
      panveloEnabled: true,
      panveloBaseUrl: `${new URL(server.services.openFoodFacts).origin}/panvelo`,
      panveloApiToken: Object.keys(PANVELO_TOKENS)[0],
    };
    const { page } = await open('web', { settings });
    const post = (record: object) => server.anybody.post('/meals', record) as Promise<Meal>;
    // One second decides: the recipe from 11:59:59 can be refreshed, while the one from 12:00:00
    // gets no notice of newer content.
    const older = await post(linked(3, '2026-03-01T11:59:59Z'));
    const same = await post(linked(2, '2026-03-01T12:00:00Z'));
    const gone = await post(linked(999, '2026-03-01T12:00:00Z'));

    await openMeal(page, same.id);
    await expect(page.getByText('From Panvelo')).toBeVisible();
    await expect(page.getByRole('link', { name: 'Open original' })).toBeHidden();
    // A check for a missing message passes at once, so it has to wait until the requests of the
    // page are done.
    await page.waitForLoadState('networkidle');
    await expect(page.getByText('Panvelo has newer content')).toBeHidden();

    await openMeal(page, gone.id);
    await expect(page.getByText('Panvelo source no longer available')).toBeVisible();
    await button(page, 'Unlink').click();
    // The button behind the dialog has the same name, so the search is limited to the dialog.
    await page.getByRole('alertdialog').getByRole('button', { name: 'Unlink' }).click();
    await expect(page.getByText('From Panvelo')).toBeHidden();

    await openMeal(page, older.id);
    await button(page, 'Refresh').click();
    await expect(page.getByLabel('Name *')).toHaveValue('Pasta al Forno');
    await draftHolds(page, 'Pasta al Forno');
    await page.reload();
    // The editor shows the energy of the whole recipe. Its 1,800 kcal make 450 for each of the 4
    // servings stored below.
    await expect(page.getByText('1,800 kcal · 2 items')).toBeVisible();
    await save(page);
    await expect(page.getByText('Saved', { exact: true })).toBeVisible();
    expect(await server.anybody.get(`/meals/${older.id}`)).toMatchObject({
      servings: 4,
      nutrition: { calories: 450 },
      source_url: 'https://kitchen-notes.example/3',
    });
  });
});
