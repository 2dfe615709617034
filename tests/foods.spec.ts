/*
 * Drives the food list, the food editor and saved meals in a browser, finding what it needs by
 * role and label as a person would. A test opens its own page with `open`, seeded with foods, days
 * or settings, and reaches the list through the diary with pickFor or by its hash address.
 * `server` is the second channel: direct API calls prepare and check stored data, while
 * `server.faults` refuses or holds requests and records them. A fault has to be set before the
 * click that sends the request, and released before the step that needs the answer.
 */
import type { Page } from '@playwright/test';
import { addDays, localDateStr } from '@/domain/dates';
import type { FoodDraft } from '@/domain/records';
import { expect, test, ways } from './journey';
import { expectAccessible } from './support/accessible';

/**
 * `more` is spread last, so it wins over the defaults: the yogurt's portion of 150 replaces 100.
 * The spread is shallow, so a `nutrition` in `more` would replace the calories rather than join
 * them.
 */
const food = (name: string, calories: number, more: Partial<FoodDraft> = {}): FoodDraft => ({
  name,
  portion: 100,
  unit: 'g',
  nutrition: { calories },
  ...more,
});
/**
 * Tests rely on this order and length: `foods[3]` is the yogurt, `slice(0, -1)` drops the oat
 * milk, and selecting the whole list gives "5 selected".
 */
const foods = [
  food('Apple', 52),
  food('Chicken breast', 165),
  food('Cola', 42, { nutrition_basis: 'ml' }),
  food('Greek yogurt', 97, { brand: 'Fjord Dairy', portion: 150 }),
  food('Oat milk', 46),
];

const today = localDateStr(new Date());
const yesterday = addDays(today, -1);
/**
 * A string matches any part of a name, without regard to case, while a pattern can be anchored.
 * That is why rows are found with /^Apple/, which passes over "Select Apple" and "Actions for
 * Apple".
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
/**
 * The heading of level 1 tells which screen is showing, so waiting for it is how the tests know
 * that a navigation has finished.
 */
const title = (page: Page, name: string) => page.getByRole('heading', { level: 1, name });
const meal = (page: Page, name: string) => page.getByRole('region', { name });
const search = (page: Page) => page.getByRole('searchbox');
const add = (page: Page) => button(page, 'Add to Diary');

/**
 * Starts from the diary. Waiting for the heading matters because several tests go on with bare key
 * presses, which would otherwise land on the screen being left.
 */
async function pickFor(page: Page, name: string) {
  await button(page, `Add food to ${name}`).first().click();
  await expect(title(page, 'Foods')).toBeVisible();
}

// The way is part of the title because Playwright rejects two tests of one file with the same
// title.
for (const way of ways)
  test(`logging a food takes three letters and three taps (${way})`, async ({ open }) => {
    const account = way === 'phone alone' ? undefined : 'ann';
    const { page } = await open(way, { foods, account });
    await pickFor(page, 'Lunch');
    // Nothing clicks the search field first, so this passes only if the field has the focus when
    // the list opens. The letters come from the middle of "Greek yogurt", so matching only the
    // start of a name wouldn't do.
    await page.keyboard.type('yog');
    await button(page, /^Greek yogurt/).click();
    await add(page).click();
    await expect(title(page, 'Diary')).toBeVisible();
    await expect(meal(page, 'Lunch')).toContainText('Greek yogurt');
    await expect(meal(page, 'Lunch')).toContainText('150g');
    // The reload drops what the page held in memory, so the entry must come from storage, and the
    // count shows that it was stored once.
    await page.reload();
    await expect(meal(page, 'Lunch').getByText('Greek yogurt')).toHaveCount(1);
  });

test('favourites come first, and a second tap adds nothing', async ({ open }) => {
  const favourite = food('Oat milk', 46, { favorite: true });
  // The favourite stays at the end of the seeded foods, so its flag is what must bring it to the
  // top. The other four are expected by name.
  const { page } = await open('web', { foods: [...foods.slice(0, -1), favourite] });
  await pickFor(page, 'Breakfast');
  await expect(page.getByRole('main').getByRole('listitem')).toHaveText([
    /Oat milk/,
    /Apple/,
    /Chicken/,
    /Cola/,
    /Greek/,
  ]);
  // The first Enter picks the top food. The second follows at once and must not log it: the
  // servings field still has to be there, with the focus.
  await page.keyboard.press('Enter');
  await page.keyboard.press('Enter');
  await expect(page.getByLabel('Number of Servings')).toBeFocused();
  // The 2 has to replace what the field holds. Two servings of 100 g at 46 kcal give the 200g and
  // 92 kcal below; a digit joined to an older value would give another amount.
  await page.keyboard.type('2');
  await page.keyboard.press('Enter');
  // This Enter repeats the one that logs the food, and the count of one below shows that it added
  // no second entry.
  await page.keyboard.press('Enter');
  await expect(meal(page, 'Breakfast')).toContainText(/Oat milk\s+200g\s+92 kcal/);
  await expect(meal(page, 'Breakfast').getByText('Oat milk')).toHaveCount(1);
});

test('amounts are converted between units, and a millilitre counts as a gram', async ({ open }) => {
  const { page } = await open('web', { foods, settings: { warnUnitMismatch: true } });
  await pickFor(page, 'Snacks');
  await button(page, /^Cola/).click();
  const sheet = page.getByRole('dialog');
  // The options are looked up on the page, not in the sheet, so they are found wherever the list
  // is drawn. An option's name holds the unit and its short form, as in "gram g".
  const choose = async (unit: string) => {
    await sheet.getByLabel('Unit').click();
    await page.getByRole('option', { name: unit }).first().click();
  };
  // Cola has 42 kcal in 100 ml. A cup of about 236.6 ml gives 99.4, shown as 99; a cup rounded to
  // 240 ml would give 101.
  await sheet.getByLabel('Serving Size').fill('1');
  await choose('cup cup');
  await expect(sheet).toContainText('99 kcal');
  // 250 ml at 42 kcal in 100 ml is 105 kcal. Waiting for that number first means the check that
  // "Density" is absent looks at the updated sheet.
  await sheet.getByLabel('Serving Size').fill('250');
  await choose('milliliter ml');
  await expect(sheet).toContainText('105 kcal');
  await expect(sheet).not.toContainText('Density');
  // Cola's values are based on millilitres, so choosing grams is the mismatch that brings up the
  // density note under `warnUnitMismatch`.
  await choose('gram g');
  await expect(sheet).toContainText('Density');
  // An empty amount falls back to 100g, which is the food's own portion, and not to zero or to the
  // 250 entered before.
  await sheet.getByLabel('Serving Size').fill('');
  await expect(sheet).toContainText('Total Amount 100g');
});

test('several foods are logged together or not at all', async ({ open, server }) => {
  const { page } = await open('web', { foods });
  await pickFor(page, 'Dinner');
  for (const name of ['Apple', 'Cola', 'Oat milk']) await button(page, `Select ${name}`).click();
  await button(page, 'Add Selected to Diary').click();
  const sheet = page.getByRole('dialog');
  // The first field belongs to Apple, and 3 servings of 100 g are the 300g expected in the diary
  // at the end.
  await sheet.getByLabel('Servings').first().fill('3');
  const heal = server.faults.answer('PUT /api/diary/:date', 400, { error: 'Not now' });
  let before = server.faults.requests.length;
  // Reads `before` when it is called, so moving that mark forward starts a new count. Requests
  // outside /api/diary/ become empty arrays, which flatMap drops.
  const sent = () =>
    server.faults.requests
      .slice(before)
      .flatMap(({ method, path }) => (path.startsWith('/api/diary/') ? method : []));
  await button(page, 'Add 3 Items').click();
  await expect(page.getByText('Not now')).toBeVisible();
  // The day had been read while the amounts were typed, so it isn't asked for again.
  expect(sent()).toEqual(['PUT']);
  // The sheet has stayed open after the refusal, so the same button can be pressed again and the 3
  // servings must still be in it.
  heal();
  before = server.faults.requests.length;
  await button(page, 'Add 3 Items').click();
  await expect(page.getByText('Added 3 items to diary')).toBeVisible();
  // Three foods in a single PUT is what makes them succeed or fail together. Reads of the day are
  // allowed this time, so they are filtered out.
  expect(sent().filter((method) => method === 'PUT')).toHaveLength(1);
  for (const name of ['Apple', 'Cola', 'Oat milk'])
    await expect(meal(page, 'Dinner').getByText(name, { exact: true })).toHaveCount(1);
  await expect(meal(page, 'Dinner')).toContainText(/Apple\s+300g/);
});

test('leaving a screen while it saves doesn’t lead back to it', async ({ open, server }) => {
  const { page } = await open('web', { foods });
  await pickFor(page, 'Lunch');
  await button(page, /^Apple/).click();
  // Keeps the save pending until `answer` is called, which leaves time to walk away to another
  // screen.
  const answer = server.faults.hold('PUT /api/diary/:date');
  await add(page).click();
  await expect(button(page, 'Adding…')).toBeDisabled();
  await page.keyboard.press('Escape');
  await button(page, 'Goals').click();
  await expect(title(page, 'Goals')).toBeVisible();
  answer();
  await expect(page.getByText('Added to diary')).toBeVisible();
  // The title was right before the answer came too. It is checked again after the message, because
  // a finished save that navigates would do so about now.
  await expect(title(page, 'Goals')).toBeVisible();
  await button(page, 'Diary').click();
  await expect(meal(page, 'Lunch').getByText('Apple')).toHaveCount(1);
});

test.describe('a saved meal', () => {
  // Adds up to 100 + 2 × 100 = 300g and 52 + 2 × 46 = 144 kcal, the totals the Meals tab must
  // show. The cast lets `quantity` through, which the draft type doesn't accept.
  const breakfast = {
    name: 'Usual breakfast',
    nutrition: {},
    items: [food('Apple', 52), food('Oat milk', 46, { quantity: 2 } as object)],
  };

  test('is logged as its ingredients, also on the next day', async ({ open, server }) => {
    await server.anybody.post('/meals', breakfast);
    const day = {
      date: yesterday,
      items: [{ ...foods[3]!, uuid: 'a', meal: 2, nutrition: { calories: 1250 }, quantity: 2 }],
    };
    const { page } = await open('web', { foods, days: [day] });
    await pickFor(page, 'Breakfast');
    await page.getByRole('tab', { name: 'Meals' }).click();
    await expect(button(page, /^Usual breakfast/)).toContainText(/300g\s*·\s*144 kcal/);
    await button(page, /^Usual breakfast/).click();
    await expect(meal(page, 'Breakfast')).toContainText(/Apple.*Oat milk\s+200g/s);
    // Polled, because the meal's use may be counted on the server a little later than the diary
    // shows its foods.
    const uses = async () => (await server.anybody.get('/meals'))[0].usage_count;
    await expect.poll(uses).toBe(1);

    await pickFor(page, 'Lunch');
    await page.getByRole('tab', { name: 'Meals' }).click();
    await expect(button(page, /^Dinner/)).toContainText(/1 item\s*2,500 kcal/);
    await button(page, 'Add Dinner to today').click();
    await expect(page.getByText('Added Dinner')).toBeVisible();
    await expect(meal(page, 'Lunch')).toContainText('Greek yogurt');
  });

  test('can be cloned without its link to another app, and deleted', async ({ open, server }) => {
    const source = { source_app: 'elsewhere', source_external_id: '7' };
    await server.anybody.post('/meals', { ...breakfast, ...source });
    const { page } = await open('web', { foods });
    await page.goto(`${server.url}/#/foods`);
    await page.getByRole('tab', { name: 'Meals' }).click();
    await button(page, 'Actions for Usual breakfast').click();
    await button(page, 'Clone').click();
    await expect(button(page, /^Copy of Usual/)).toBeVisible();
    await expect(button(page, /^Usual breakfast/)).toBeVisible();
    await button(page, /^Usual breakfast/).click({ button: 'right' });
    await button(page, 'Delete').click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
    await expect(page.getByText('Deleted')).toBeVisible();
    await expect(button(page, /^Usual breakfast/)).toBeHidden();
    // Once the original is deleted the copy must be the sole meal. `toBeUndefined` asks for the
    // field to be left out of the answer, so a null would fail.
    const [copy, ...furtherMeals] = await server.anybody.get('/meals');
    expect(copy.name).toBe('Copy of Usual breakfast');
    expect(copy.source_app).toBeUndefined();
    expect(furtherMeals).toEqual([]);
  });
});

test('shared foods can be logged and copied, but not deleted', async ({ open, server }) => {
  const ann = await server.signUp('ann');
  const { id } = await ann.post('/foods', food('Apple pie', 237));
  // Sharing with the group is what lets bob see ann's food, which he must not be able to delete.
  await ann.call('PATCH', `/foods/${id}/share`, { visibility: 'group' });
  const { page } = await open('web', { account: 'bob', foods });
  await page.goto(`${server.url}/#/foods`);
  await button(page, 'Actions for Apple').click();
  await button(page, 'Select Multiple').click();
  await button(page, 'Select all visible').click();
  // Five are bob's own foods, so ann's pie isn't among those selected. Switching to "From Others"
  // then ends the selection, which the plain title shows.
  await expect(title(page, '5 selected')).toBeVisible();
  await button(page, 'From Others').click();
  await expect(title(page, 'Foods')).toBeVisible();
  await expect(page.getByText('by ann')).toBeVisible();
  await button(page, 'Actions for Apple pie').click();
  // A list of texts also checks the number and order of the buttons, so a delete button here would
  // fail the test.
  await expect(page.getByRole('dialog').getByRole('button')).toHaveText([/My Catalog/, 'Cancel']);
  await page.keyboard.press('Escape');

  // With "From Others" already on, a right click adds "Local" to it, and the search finds foods of
  // both kinds. The plain click further down goes back to one.
  await button(page, 'Local').click({ button: 'right' });
  await search(page).fill('apple');
  await expect(page.getByRole('main').getByRole('listitem')).toHaveText([
    /Apple.*Local/s,
    /Apple pie.*by ann.*Shared/s,
  ]);
  await button(page, 'From Others').click();
  await page.goto(`${server.url}/#/foods?pick=1&meal=1`);
  await button(page, /^Apple pie/).click();
  await add(page).click();
  await expect(page.getByText('Saved to your catalog')).toBeVisible();
});

test('several foods can be deleted together, and a failure is reported', async ({
  open,
  server,
}) => {
  const { page } = await open('web', { foods });
  await page.goto(`${server.url}/#/foods`);
  // The right click's menu starts the selection with Apple already in it, so two more clicks make
  // three.
  await button(page, /^Apple/).click({ button: 'right' });
  await button(page, 'Select Multiple').click();
  await button(page, /^Cola/).click();
  await button(page, /^Oat milk/).click();
  // The last argument limits the fault to one request. One of three deletions fails, two succeed,
  // and 5 - 2 = 3 foods remain, whichever one was refused.
  server.faults.answer('DELETE /api/foods/:id', 400, { error: 'No' }, 1);
  await button(page, 'Delete selected').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await expect(page.getByText('Deleted 2 of 3; 1 failed')).toBeVisible();
  await expect(page.getByRole('main').getByRole('listitem')).toHaveCount(3);
});

test('a food that isn’t found can be added, and then the search is as it was left', async ({
  open,
}) => {
  // Numbers from 1000 to 1134 have equal length, so order by name is also order by number, and no
  // name is the beginning of another.
  const many = Array.from({ length: 135 }, (_, place) => food(`Food ${1000 + place}`, place));
  const { page } = await open('web', { foods: many });
  await pickFor(page, 'Lunch');
  await page.keyboard.type('kumquat');
  await button(page, 'Add Food').click();
  await expect(page.getByRole('textbox', { name: 'Name' })).toHaveValue('kumquat');
  await page.goBack();
  await expect(search(page)).toHaveValue('kumquat');

  await search(page).fill('food');
  // Wheel events go to what lies under the pointer, so it must rest on the list before the
  // scrolling starts.
  await page.getByRole('main').hover();
  const far = button(page, /^Food 1130/);
  // A far row may not be in the document until the list is scrolled near it. Each try scrolls
  // further and waits half a second for it.
  await expect(async () => {
    await page.mouse.wheel(0, 3000);
    await expect(far).toBeAttached({ timeout: 500 });
  }).toPass();
  await far.click({ button: 'right' });
  await button(page, 'Edit').click();
  await expect(page.getByRole('textbox', { name: 'Name' })).toHaveValue('Food 1130');
  await page.goBack();
  await expect(search(page)).toHaveValue('food');
  // Being in view, not merely in the document, proves that the scroll position came back along
  // with the search.
  await expect(far).toBeInViewport();
});

test('the first food of a new person is in the list as soon as it is saved', async ({ open }) => {
  const { page } = await open('web');
  await page.evaluate(() => (location.hash = '#/foods'));
  await button(page, 'Add New').click();
  await page.getByLabel('Name *').fill('Pancakes');
  await page.getByLabel('Calories').fill('227');
  await button(page, 'Save').click();
  await expect(button(page, /^Pancakes/)).toBeVisible();
});

test('after logging a new food, the next search starts empty', async ({ open }) => {
  const many = Array.from({ length: 30 }, (_, place) => food(`Food ${1000 + place}`, place));
  const { page } = await open('web', { foods: many });
  await pickFor(page, 'Lunch');
  await search(page).fill('food');
  // Scrolls away from the top, so that seeing Food 1000 at the end means the list really began
  // anew.
  await button(page, /^Food 1018/).scrollIntoViewIfNeeded();
  await button(page, 'Add New').click();
  await page.getByLabel('Name').fill('Soup');
  await page.getByLabel('Calories').fill('80');
  await button(page, 'Save').click();
  await expect(meal(page, 'Lunch')).toContainText('Soup');
  await pickFor(page, 'Lunch');
  await expect(search(page)).toBeFocused();
  await expect(search(page)).toHaveValue('');
  await expect(button(page, /^Food 1000/)).toBeInViewport();
});

test('the list and its selection stay while it is read again', async ({ open, server }) => {
  const { page } = await open('web', { foods });
  await pickFor(page, 'Lunch');
  // The first visit must finish reading, so that the second has a list to show while its own
  // request is held.
  await expect(button(page, /^Apple/)).toBeVisible();
  await button(page, 'Back').click();
  await server.anybody.post('/foods', food('Banana', 89));
  const answer = server.faults.hold('GET /api/foods');
  await pickFor(page, 'Dinner');
  // Selected while the new answer is still held. When Banana appears the list has been replaced,
  // and Apple must still be pressed.
  await button(page, 'Select Apple').click();
  answer();
  await expect(button(page, /^Banana/)).toBeVisible();
  await expect(button(page, 'Select Apple')).toHaveAttribute('aria-pressed', 'true');
});

test('a food can be added after the connection was lost', async ({ open }) => {
  const app = await open('web');
  const { page } = app;
  // The editor's code is loaded separately, and without a connection it could no longer be
  // fetched. Its entry among the loaded resources shows that it has arrived.
  await page.waitForFunction(() =>
    performance.getEntriesByType('resource').some(({ name }) => name.includes('FoodEditorPage')),
  );
  await page.waitForTimeout(500);
  await app.goOffline();
  await pickFor(page, 'Lunch');
  await button(page, 'Add New').click();
  await page.getByLabel('Name').fill('Soup');
  await page.getByLabel('Calories').fill('80');
  await button(page, 'Save').click();
  await expect(meal(page, 'Lunch')).toContainText(/Soup\s+100g\s+80 kcal/);
});

test('a list that can’t be read doesn’t look empty', async ({ open, server }) => {
  // Set before the page opens, so that even a read at startup meets the refusal.
  const heal = server.faults.answer('GET /api/foods', 503, { error: 'Not now' });
  const { page } = await open('web', { foods });
  await page.goto(`${server.url}/#/foods`);
  await expect(page.getByRole('alert')).toContainText('Not now');
  // An absent element counts as hidden, so this says something only because the alert has been
  // awaited first.
  await expect(page.getByText('No foods yet')).toBeHidden();
  heal();
  await button(page, 'Retry').click();
  await expect(button(page, /^Apple/)).toBeVisible();
  await expect(page.getByRole('alert')).toBeHidden();
});

test('the foods screen is accessible', async ({ open, server }) => {
  const settings = { foodCategories: ['Fruit', 'Drinks'], warnUnitMismatch: true };
  const { page } = await open('web', { foods, settings });
  // Without animations the checks don't measure the contrast of something half faded in.
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await page.goto(`${server.url}/#/foods?pick=1&meal=1`);
  await button(page, 'Select Apple').click();
  await button(page, 'Select Cola').click();
  await expectAccessible(page);
  await button(page, 'Add Selected').click();
  await expect(button(page, 'Add 2 Items')).toBeVisible();
  await expectAccessible(page);
  await page.keyboard.press('Escape');
  await button(page, /^Cola/).click();
  await expect(add(page)).toBeVisible();
  await expectAccessible(page);
  await page.keyboard.press('Escape');
  await page.setViewportSize({ width: 1440, height: 900 });
  await search(page).fill('nothing');
  await expectAccessible(page);
});
