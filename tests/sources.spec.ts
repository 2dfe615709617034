/*
 * Tries each way in which food gets into the diary or the person's own foods from elsewhere:
 * searching databases, scanning barcodes, and taking over recipes from other apps. Most journeys
 * start with pickFor, which opens the food search for a meal, and end with log, which puts the
 * food into the diary. Where a source is slow, failing or out of reach, the tests set that up
 * through the server's faults or the phone's connection, and check that people can still go on.
 * Energy values tell whether the right amounts and values were taken.
 */
import type { Page } from '@playwright/test';
import { USDA_KEY } from '../dev/services/food-data-central';
import { MEALIE_TOKEN, PANVELO_TOKENS } from '../dev/services/recipes';
import { expect, test, ways } from './journey';
import type { TestServer } from './server';
import { expectAccessible } from './support/accessible';

/**
 * The name may be any part of the label here, while chip wants the whole: "OFF" would otherwise
 * also find "Filter OFF results".
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const title = (page: Page, name: string) => page.getByRole('heading', { level: 1, name });
const meal = (page: Page, name: string) => page.getByRole('region', { name });
const search = (page: Page) => page.getByRole('searchbox');
const card = (page: Page) => page.getByText('Looking up barcode');
const chip = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

const everywhere = { foodsDefaultSource: 'all' };
/**
 * Both recipe apps share the origin of the food database and differ by their path, so the
 * addresses can be built only once the server runs.
 */
const recipeServers = ({ services }: TestServer) => {
  const home = new URL(services.openFoodFacts).origin;
  return {
    mealieEnabled: true,
    mealieBaseUrl: `${home}/mealie`,
    mealieApiToken: MEALIE_TOKEN,
    panveloEnabled: true,
    panveloBaseUrl: `${home}/panvelo`,
    panveloApiToken: Object.keys(PANVELO_TOKENS)[0],
  };
};

/**
 * Many tests type right after this without clicking anywhere, so they also rely on the search
 * field having the focus when the page opens.
 */
async function pickFor(page: Page, name: string) {
  await button(page, `Add food to ${name}`).first().click();
  await expect(title(page, 'Foods')).toBeVisible();
}
/**
 * Without grams, the amount that the app suggests is kept. Waiting for the diary makes sure that
 * the food was accepted before a test goes on.
 */
async function log(page: Page, grams?: number) {
  if (grams) await page.getByLabel('Serving Size').fill(String(grams));
  await button(page, 'Add to Diary').click();
  await expect(title(page, 'Diary')).toBeVisible();
}
/**
 * The number is typed instead of being read by a camera, so this works in a browser as well as on
 * a phone.
 */
async function scan(page: Page, code: string) {
  await button(page, 'Scan Barcode').click();
  await page.getByPlaceholder('Or type barcode manually…').fill(code);
  await button(page, 'Look Up').click();
}

for (const way of ways)
  test(`a product from a database is logged with the chosen amount (${way})`, async ({ open }) => {
    const account = way === 'phone alone' ? undefined : 'ann';
    const { page } = await open(way, { account });
    await pickFor(page, 'Breakfast');
    await page.keyboard.type('skyr nat');
    await button(page, /^Skyr Natural/).click();
    await log(page, 50);
    await expect(meal(page, 'Breakfast')).toContainText(/Skyr Natural\s+50g.*31 kcal/);
  });

test('a product that is found several times is added once', async ({ open }) => {
  // The person already has this product, with the same barcode. Logging the one from the database
  // has to use the existing food, at 150 / 50 × 31 = 93 kcal.
  const skyr = { name: 'Skyr Natural', barcode: '2000000010014', portion: 50, unit: 'g' };
  const settings = { foodsDefaultSource: 'off' };
  const phone = await open('phone alone', {
    foods: [{ ...skyr, nutrition: { calories: 31 } }],
    settings,
  });
  const { page } = phone;
  await pickFor(page, 'Lunch');
  await page.keyboard.type('skyr nat');
  await button(page, /^Skyr Natural/).click();
  await log(page, 150);
  await expect(meal(page, 'Lunch')).toContainText(/Skyr Natural\s+150g.*93 kcal/);
  // The diary would look the same with a second copy, so the phone's database is asked directly.
  expect(phone.query('SELECT name FROM foods')).toHaveLength(1);
});

test('a product’s own values are used, not those as prepared', async ({ open }) => {
  const { page } = await open('web', { settings: everywhere });
  await pickFor(page, 'Dinner');
  await page.keyboard.type('soup powder');
  // The list has no values for this soup, yet 333 kcal are expected in the diary: they have to be
  // fetched after it was selected.
  await expect(button(page, /^Leek Soup.*No values listed/)).toBeVisible();
  // Nothing is known about the mushrooms.
  for (const name of ['Leek', 'Mushroom']) await button(page, `Select ${name}`).click();
  // A new search must not drop what is already selected. Of the three products one has no values
  // and is left out, hence "Add 2 Items".
  await search(page).fill('skyr');
  await button(page, 'Select Vanilla Skyr').click();
  await button(page, 'Add Selected').click();
  await expect(page.getByText(/Left out.*: Mushroom Soup Powder\./)).toBeVisible();
  await button(page, 'Add 2 Items').click();
  await expect(meal(page, 'Dinner')).toContainText(/Leek Soup Powder.*333 kcal.*Vanilla Skyr/s);
});

test('the values of a product that has none can be typed', async ({ open }) => {
  const { page } = await open('web', { settings: everywhere });
  await pickFor(page, 'Dinner');
  await page.keyboard.type('mushroom');
  await button(page, /^Mushroom/).click();
  // The missing value is asked for at once, and the typing below goes to whatever has the focus.
  await expect(page.getByLabel('Calories')).toBeFocused();
  await page.keyboard.type('350');
  await button(page, 'Save').click();
  await expect(meal(page, 'Dinner')).toContainText(/Mushroom Soup Powder\s+100g.*350 kcal/);
});

test('a scanned barcode finds the person’s own food first, and then the product', async ({
  open,
}) => {
  // The food was stored with 11 digits and the scanner reads 12, with a zero in front. Both mean
  // the same product, so the person's own syrup has to open.
  const syrup = { name: 'My syrup', barcode: '36000291452', nutrition: { calories: 260 } };
  const { page, phone } = await open('phone alone', { foods: [syrup] });
  const show = async (code: string) => {
    await button(page, 'Scan Barcode').click();
    // The code is shown only once the scanner is running, since opening it takes a moment.
    await expect.poll(() => phone.barcodeScanner.scanning).toBe(true);
    phone.barcodeScanner.show(code);
  };
  await pickFor(page, 'Lunch');
  await show('036000291452');
  await expect(page.getByRole('dialog', { name: 'My syrup' })).toBeVisible();
  await page.keyboard.press('Escape');
  // No own food has this number, so the product from the database is taken, with the amount that
  // is suggested.
  await show('2000000010014');
  await log(page);
  await expect(meal(page, 'Lunch')).toContainText('Skyr Natural');

  await button(page, 'Foods').click();
  // The same works from the list of foods, where no meal has been chosen.
  await show('2000000010038');
  await expect(page.getByRole('dialog', { name: 'Vanilla Skyr' })).toContainText('79');
});

test('a product with an unknown barcode can be added, also without a connection', async ({
  open,
}) => {
  const app = await open('phone alone');
  const { page } = app;
  await pickFor(page, 'Lunch');
  await scan(page, '4000000000006');
  await expect(page.getByText('Not in Open Food Facts')).toBeVisible();
  // The scanned number is carried over, so that people don't have to type it again.
  await expect(page.getByText('4000000000006').first()).toBeVisible();
  await page.goBack();
  await app.goOffline();
  await scan(page, '4000000000013');
  // Without a connection nobody can tell whether the product exists, so the message differs from
  // the one above, but the form opens all the same.
  await expect(page.getByText("You're offline, so only your own foods")).toBeVisible();
  await expect(title(page, 'Add Food')).toBeVisible();
});

test('a slow lookup shows that it is working, and doesn’t pull back people who have gone on', async ({
  open,
  server,
}) => {
  const { page } = await open('web');
  const product = 'GET /api/v3/product/:code';
  await pickFor(page, 'Lunch');
  // The lookup now stays open until heal is called, which leaves time to see the card and go back.
  const heal = server.faults.hold(product);
  await scan(page, '2000000010014');
  await expect(card(page)).toBeVisible();
  await button(page, 'Back').click();
  await expect(title(page, 'Diary')).toBeVisible();
  await expect(card(page)).toBeHidden();
  heal();
  // The late answer gets half a second to arrive. Without this pause, the checks below could pass
  // before it had a chance to open anything.
  await page.waitForTimeout(500);
  await expect(title(page, 'Diary')).toBeVisible();
  await expect(page.getByRole('dialog')).toBeHidden();

  // A lookup that fails, unlike one that finds nothing, is reported as failed; the form for a new
  // food opens in both cases.
  server.faults.answer(product, 503, { error: 'Busy' });
  await pickFor(page, 'Lunch');
  await scan(page, '2000000010038');
  await expect(page.getByText('Lookup failed')).toBeVisible();
  await expect(title(page, 'Add Food')).toBeVisible();
});

test('a source that doesn’t answer says so, and the others still work', async ({
  open,
  server,
}) => {
  const settings = { ...everywhere, usdaEnabled: true, usdaApiKey: USDA_KEY };
  const { page } = await open('web', { settings });
  // Only the search in Open Food Facts fails, so the USDA result has to appear beside the alert.
  const heal = server.faults.answer('GET /off/search', 503, { error: 'Busy' });
  await page.goto(`${server.url}/#/foods`);
  await search(page).fill('granola');
  await expect(button(page, /^GRANOLA, OATS.*USDA data type Branded.*450 kcal/s)).toBeVisible();
  await expect(page.getByRole('alert')).toContainText("OFF didn't respond.");
  heal();
  // One retry has to bring the missing results and also take the alert away.
  await button(page, 'Retry').click();
  await expect(button(page, /^Crunchy Granola/)).toBeVisible();
  await expect(page.getByRole('alert')).toBeHidden();
});

test('a phone that was started without a connection can search once it has one', async ({
  open,
}) => {
  const phone = await open('phone alone', { settings: everywhere });
  const { page } = phone;
  // The app is ended and started anew, and goes offline before its page is loaded, so nothing from
  // an earlier connected session can help.
  await phone.kill();
  await phone.switchOn();
  await phone.goOffline();
  await page.goto(phone.url);
  await pickFor(page, 'Lunch');
  await page.keyboard.type('feta');
  await expect(page.getByText("You're offline, so only your own foods")).toBeVisible();
  await phone.goOnline();
  // Nothing is typed again: the word that is still in the field has to be searched for as soon as
  // the connection is there.
  await expect(button(page, /^Feta/)).toBeVisible();
});

test('recipes from other apps open in the editor before they are saved', async ({
  open,
  server,
}) => {
  const { page } = await open('web', { settings: recipeServers(server) });
  await page.goto(`${server.url}/#/foods`);
  await chip(page, 'Mealie').click();
  // Quotes and percent sign have to be looked for as plain text. Taken as part of the filter, they
  // would match by any name, and the message about no results would not come.
  await search(page).fill('pie" OR name LIKE "%');
  await expect(page.getByText('No results in Mealie')).toBeVisible();
  await search(page).fill('pie');
  await button(page, /^Apple Pie/).click();
  await expect(page.getByRole('textbox', { name: 'Name' })).toHaveValue('Apple Pie');
  await expect(page.getByLabel('Calories')).toHaveValue('250');
  await button(page, 'Save').click();
  // The recipe is still listed under its source after it was saved. Opening it there has to lead
  // to the saved food, so that saving again changes that one and adds no second.
  await button(page, /^Apple Pie/).click();
  await expect(title(page, 'Edit Food')).toBeVisible();
  await button(page, 'Save').click();
  await chip(page, 'Local').click();
  await expect(button(page, /^Apple Pie/)).toHaveCount(1);

  await chip(page, 'Panvelo').click();
  await search(page).fill('lentils');
  await button(page, /^Red Lentils/).click();
  await page.getByText('Notes', { exact: true }).click();
  await page.getByRole('textbox', { name: 'Notes' }).fill('Soak first');
  await button(page, 'Save').click();
  await chip(page, 'Local').click();
  await search(page).fill('lentils');
  await expect(button(page, /^Red Lentils/)).toHaveCount(1);

  // Their own note stays when they take the same food once more.
  await chip(page, 'Panvelo').click();
  await button(page, /^Red Lentils/).click();
  await expect(page.getByText('Soak first')).toBeVisible();
  await page.goBack();

  await page.getByRole('tab', { name: 'Recipes' }).click();
  await chip(page, 'Panvelo').click();
  await search(page).fill('lasagne');
  await expect(page.getByText('No results in Panvelo')).toBeVisible();
  await search(page).fill('ratatouille');
  // Taken once more, a recipe has the same energy.
  for (const name of ['New Recipe', 'Edit Recipe']) {
    await button(page, /^Ratatouille No\. 2 .*4 servings/).click();
    await expect(title(page, name)).toBeVisible();
    await expect(page.getByText('1,800 kcal · 2 items')).toBeVisible();
    await button(page, 'Save').click();
  }
});

test('a product as an ingredient brings its packet’s values', async ({ open, server }) => {
  const { page } = await open('web', { settings: recipeServers(server) });
  await page.goto(`${server.url}/#/meal-editor`);
  await expect(page.getByLabel('Name *')).toBeVisible();
  await button(page, 'Add').first().click();
  await chip(page, 'OFF').click();
  await search(page).fill('soup powder');
  await button(page, 'Select Leek Soup Powder').click();
  // What was selected in one source has to stay selected when another is opened, so both arrive
  // together as two ingredients.
  await chip(page, 'Mealie').click();
  await search(page).fill('pancakes');
  await button(page, 'Select Pancakes').click();
  await button(page, 'Add selected').click();
  await button(page, 'Add 2 Ingredients').click();
  // This is the energy that the same soup has in the diary test above, so the editor must also
  // fetch what the list lacks.
  await expect(button(page, 'Edit ingredient Leek Soup Powder')).toContainText('333 kcal');
  await expect(button(page, 'Edit ingredient Pancakes')).toContainText('410 kcal');
});

test('incomplete products can be hidden', async ({ open, server }) => {
  const { page } = await open('web', { settings: { foodsDefaultSource: 'off' } });
  await page.goto(`${server.url}/#/foods`);
  await search(page).fill('noodle');
  // Only the first 50 results are shown, so the filter has to deal with a list that is far from
  // complete.
  await expect(page.getByText('Showing 50 of 2,500')).toBeVisible();
  await button(page, 'Filter OFF results').click();
  await page.getByRole('checkbox', { name: 'Medium' }).uncheck();
  await expect(page.getByText(/results hidden by the OFF tier filter/)).toBeVisible();
  // Resetting has to bring the hidden products back while the filter is still open; Escape closes
  // it afterwards.
  await button(page, 'Reset').click();
  await expect(button(page, /^Instant Noodle No\. 1 /)).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page.getByRole('dialog')).toBeHidden();
});

test('the search in food databases is accessible', async ({ open, server }) => {
  const settings = { ...everywhere, usdaEnabled: true, usdaApiKey: USDA_KEY };
  const { page } = await open('web', { settings });
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await page.goto(`${server.url}/#/foods`);
  await search(page).fill('soup');
  await expect(button(page, /^Leek Soup/)).toBeVisible();
  // The filter stays open during the check. No selector is given, so the check isn't limited to
  // the dialog as in the smart log.
  await button(page, 'Filter USDA results').click();
  await expectAccessible(page);
});
