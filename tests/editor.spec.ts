/*
 * Walks a browser or phone through the food editor: entering, restoring, saving, looking up,
 * sharing and copying foods. Most tests seed foods through open, find the server's id over the
 * API, drive the page by roles and labels, and then check the diary or the stored foods. An editor
 * reached through addFood belongs to Breakfast, so saving there also logs the food; one reached
 * through openFood has no meal. Faults and held answers have to be set up before the tap that
 * causes the request.
 */
import type { Page } from '@playwright/test';
import type { Food, FoodDraft } from '@/domain/records';
import { PhoneApp } from './apps';
import { CONTRIBUTOR } from '../dev/services/open-food-facts';
import { MODEL_KEY } from '../dev/services/models';
import { expect, test, ways } from './journey';
import { draftHolds } from './keepsakes';
import { photoOfLabel } from './photos';
import { expectAccessible } from './support/accessible';

/**
 * Values are for 100 g, so a changed serving size is easy to reckon. The barcode is what later
 * tests collide with on purpose.
 */
const cola: FoodDraft = {
  name: 'Cola',
  barcode: '12345',
  portion: 100,
  unit: 'g',
  nutrition: { calories: 250, fat: 1 },
};

const breakfast = (page: Page) => page.getByRole('region', { name: 'Breakfast' });
/**
 * The exact name matters: by default Playwright matches part of a name, and "Save" would also find
 * "Save to My Catalog".
 */
const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
/**
 * A string has to match the whole label. A pattern such as /^Calories/ serves labels that carry
 * more text after the name.
 */
const field = (page: Page, label: string | RegExp) =>
  page.getByLabel(label, { exact: typeof label === 'string' });

/** Opens the editor from the diary, for a food that can't be found. */
async function addFood(page: Page) {
  await breakfast(page).getByRole('button', { name: 'Add Food' }).first().click();
  await tap(page, 'Add New');
  await expect(page.getByRole('heading', { name: 'Add Food' })).toBeVisible();
}
/**
 * Changing the hash moves within the running app without loading the page again. Without an id the
 * address ends after the slash, and the editor opens for a new food.
 */
const openFood = (page: Page, id: number | string = '') =>
  page.evaluate((food) => (location.hash = `#/foods/edit/${food}`), id);

for (const way of ways)
  test(`a new food can be entered and logged with the keyboard alone (${way})`, async ({
    open,
  }) => {
    const app = await open(way);
    const { page } = app;
    await addFood(page);
    // The typing below goes to whatever has the focus, so the editor must have put it on the name
    // by itself.
    await expect(field(page, 'Name *')).toBeFocused();
    // Each line break is pressed as Enter and moves on to the next field; after the sixth value
    // the focus has to be on Save. "1,2" is typed with a decimal comma on purpose.
    for (const value of ['Rye bread', '50', '105', '1,2', '20', '3'])
      await page.keyboard.type(`${value}\n`);
    await expect(page.getByRole('button', { name: 'Save' })).toBeFocused();
    await page.keyboard.press('Enter');
    await expect(page.getByText('Added to diary')).toBeVisible();
    // The s flag lets the dots run across line breaks between the parts of the entry.
    await expect(breakfast(page)).toContainText(/Rye bread.*50g.*105/s);
    // After a reload the entry can't come from the page's memory any more.
    await app.reload();
    await expect(breakfast(page)).toContainText('105');
  });

for (const way of ways)
  test(`what was typed is still there after the app was killed, until it is discarded (${way})`, async ({
    open,
    server,
  }) => {
    const app = await open(way);
    const { page } = app;
    // Ends the running app and opens the editor again. The phone is killed and started; in a
    // browser, about:blank throws the page away first. Whatever the editor shows afterwards has to
    // come from storage.
    async function comeBack() {
      if (app instanceof PhoneApp) {
        await app.kill();
        await app.start();
      } else {
        await page.goto('about:blank');
        await page.goto(server.url);
      }
      await openFood(page);
    }
    await openFood(page);
    await field(page, 'Name *').fill('Half a');
    await field(page, /^Calories/).fill('99');
    await page.getByText('Notes').click();
    await field(page, 'Notes').fill('from the market');
    // The note is typed last, so it is the value to look for in the draft before the app goes
    // away.
    await draftHolds(page, 'from the market');

    await comeBack();
    await expect(page.getByText('Restored unsaved changes')).toBeVisible();
    await expect(field(page, 'Name *')).toHaveValue('Half a');
    await expect(field(page, /^Calories/)).toHaveValue('99');
    // Nobody has clicked Notes since the restart, so the restored note has to be in view by
    // itself.
    await expect(page.getByText('from the market')).toBeVisible();
    await tap(page, 'Discard');
    await expect(field(page, 'Name *')).toHaveValue('');

    // A second return shows that Discard removed the stored draft and didn't just empty the
    // fields.
    await comeBack();
    await expect(field(page, 'Name *')).toHaveValue('');
    // Checked after the name field, because toBeHidden also passes on a page that has drawn
    // nothing yet.
    await expect(page.getByText('Restored unsaved changes')).toBeHidden();
  });

test('after a reload the editor still knows the food and the meal that it is for', async ({
  open,
}) => {
  const { page } = await open('web');
  await addFood(page);
  await field(page, 'Name *').fill('Tofu');
  // The meal isn't entered anywhere in the form, so it has to survive the reload along with the
  // name, or the last check wouldn't find Tofu under Breakfast.
  await page.reload();
  await expect(field(page, 'Name *')).toHaveValue('Tofu');
  await field(page, /^Calories/).fill('76');
  await tap(page, 'Save');
  await expect(breakfast(page)).toContainText('Tofu');
});

test.describe('with a mouse', () => {
  // Without touch, Enter in the name field saves at once, whereas in the keyboard test above it
  // moves on to the next field.
  test.use({ hasTouch: false });
  test('Enter saves a food @chromium', async ({ open }) => {
    const { page } = await open('web');
    await openFood(page);
    await field(page, 'Name *').fill('Tofu');
    await page.keyboard.press('Enter');
    // The exact text keeps "Saved without the barcode" from passing. No meal is involved here, so
    // the message isn't "Added to diary".
    await expect(page.getByText('Saved', { exact: true })).toBeVisible();
  });
});

test('saving right after a new serving size stores the values for it', async ({ open, server }) => {
  const { page } = await open('web', { foods: [cola] });
  const [{ id }] = (await server.anybody.get('/foods')) as [Food];
  await openFood(page, id);
  // Save follows with no wait in between, so the values must be scaled by the time they are sent,
  // even if the fields haven't caught up.
  await field(page, 'Serving Size').fill('150');
  await tap(page, 'Save');
  await expect(page.getByText('Saved', { exact: true })).toBeVisible();
  const food = await server.anybody.get(`/foods/${id}`);
  // 150 g is 1.5 times the 100 g of cola: 250 becomes 375 and 1 becomes 1.5.
  expect(food).toMatchObject({ portion: 150, nutrition: { calories: 375, fat: 1.5 } });
});

test.describe('a barcode that belongs to another food', () => {
  test('leads to that food, which can be logged instead', async ({ open }) => {
    const { page } = await open('web', { foods: [cola] });
    await addFood(page);
    await field(page, 'Name *').fill('Koala');
    await page.getByText('Brand and Barcode').click();
    // Leading zeros don't make another barcode: 0012345 has to find the food stored with 12345.
    await field(page, 'Barcode').fill('0012345');
    await tap(page, 'Open existing →');
    await expect(field(page, 'Name *')).toHaveValue('Cola');
    // Going back must bring up the unfinished Koala, not an empty form. Going forward returns to
    // Cola, and saving it still logs to Breakfast, so the meal went along with the link.
    await page.goBack();
    await expect(field(page, 'Name *')).toHaveValue('Koala');
    await page.goForward();
    await tap(page, 'Save');
    await expect(breakfast(page)).toContainText('Cola');
  });

  // In the first round Cola exists from the start and the page can warn. In the second it is
  // created behind the page's back, so the clash comes to light on saving.
  for (const known of [true, false])
    test(`stays with that food, and the new one is saved without it (${
      known ? 'warned' : 'the server knows more'
    })`, async ({ open, server }) => {
      const { page } = await open('web', { foods: known ? [cola] : [] });
      await addFood(page);
      await field(page, 'Name *').fill('Koala');
      await field(page, /^Calories/).fill('7');
      await page.getByText('Brand and Barcode').click();
      await field(page, 'Barcode').fill('12345');
      // Requests set off by typing the barcode have to be over before Cola is created below.
      // Otherwise the page could learn of it early and the second round would repeat the first.
      await page.waitForLoadState('networkidle');
      if (!known) await server.anybody.post('/foods', cola);
      await tap(page, 'Save');
      await expect(page.getByText('Saved without the barcode: Cola already uses it')).toBeVisible();
      await expect(breakfast(page)).toContainText(/Koala.*7/s);
      const foods: Food[] = await server.anybody.get('/foods');
      // An array in toMatchObject has to match in length and order too, so this also shows that
      // there are just two foods and that Cola kept its values.
      expect(foods).toMatchObject([
        { name: 'Cola', barcode: '12345', nutrition: cola.nutrition },
        { name: 'Koala', nutrition: { calories: 7 } },
      ]);
      // Either an absent or an empty barcode will do. The length was checked above, so the second
      // food exists.
      expect(foods[1]!.barcode).toBeFalsy();
    });
});

const juice: FoodDraft = {
  name: 'Juice',
  barcode: '',
  portion: 250,
  unit: 'ml',
  nutrition: { calories: 90 },
};
const PRODUCT = 'GET /api/v3/product/:code';

test('a barcode is looked up when the typing pauses, and its values fit any serving size', async ({
  open,
  server,
}) => {
  const { page } = await open('web', { foods: [juice] });
  const [{ id }] = (await server.anybody.get('/foods')) as [Food];
  // Counts anew at each call, since the list of requests grows while the test runs.
  const lookups = () =>
    server.faults.requests.filter(({ path }) => path.startsWith('/api/v3/product/')).length;
  await openFood(page, id);
  await page.getByText('Brand and Barcode').click();
  // Thirteen digits at 50 ms each take more than half a second. A lookup for each digit would show
  // up in the count below.
  await field(page, 'Barcode').pressSequentially('2000000010298', { delay: 50 });
  // The button appears once the lookup has found the product, so the count isn't taken too early.
  await expect(page.getByRole('button', { name: 'View on OFF' })).toBeVisible();
  expect(lookups()).toBe(1);

  // Holds the answer back until answer() is called, which leaves time to type while the editor is
  // loading. It has to be in place before the tap.
  const answer = server.faults.hold(PRODUCT);
  await tap(page, 'Refresh from OFF');
  await expect(page.getByText('Loading…')).toBeVisible();
  // A name typed during the wait must not be overwritten by the product's name when the answer
  // comes.
  await field(page, 'Name *').fill('Morning juice');
  answer();
  await expect(page.getByText('Updated!')).toBeVisible();
  await expect(field(page, 'Name *')).toHaveValue('Morning juice');
  // The serving is 250 ml, so 115 means 46 for 100 ml. Doubling the serving to 500 ml then gives
  // 230.
  await expect(field(page, /^Calories/)).toHaveValue('115');
  await field(page, 'Serving Size').fill('500');
  await expect(field(page, /^Calories/)).toHaveValue('230');
});

test('a product that only has values as prepared is taken after a question', async ({ open }) => {
  const { page } = await open('web');
  await openFood(page);
  await page.getByText('Brand and Barcode').click();
  await field(page, 'Barcode').fill('2000000020021');
  await tap(page, 'Refresh from OFF');
  await expect(page.getByText('38 kcal per 100 ml')).toBeVisible();
  // The values count as prepared, so they are taken over after this tap, and a note about it stays
  // in the editor.
  await tap(page, 'Use These Values');
  await expect(field(page, /^Calories/)).toHaveValue('38');
  await expect(page.getByText('Nutrition values are "as prepared"')).toBeVisible();
});

test('a food can be added to Open Food Facts, and the password is in no address', async ({
  open,
  server,
}) => {
  const { user_id: offUsername, password: offPassword } = CONTRIBUTOR;
  const foods = [{ ...cola, barcode: '4000000000017' }];
  const { page } = await open('web', { foods, settings: { offUsername, offPassword } });
  const [{ id }] = (await server.anybody.get('/foods')) as [Food];
  // The first visit shares the food. The second must offer to view it instead, which shows that
  // the editor remembers the sharing; there the loop ends.
  for (const action of ['Share to OFF', 'View on OFF']) {
    await openFood(page, id);
    await page.getByText('Brand and Barcode').click();
    await expect(page.getByRole('button', { name: action })).toBeVisible();
    if (action === 'View on OFF') break;
    await tap(page, action);
    await expect(page.getByText('Confirmed live on Open Food Facts')).toBeVisible();
    // Leaves the editor first: setting the hash to the value it already has would change nothing,
    // and the editor wouldn't open anew.
    await page.evaluate(() => (location.hash = '#/'));
  }
  // Joined into one string, so a single check covers all the recorded paths.
  const addresses = server.faults.requests.map(({ path }) => path).join();
  expect(addresses).not.toContain(offPassword);
});

// Pairs each way of running the app with a different reader. The const assertion keeps the names
// as literal types instead of plain strings.
for (const [way, aiProvider] of [
  ['web', 'claude'],
  ['phone with server', 'its server'],
  ['phone alone', 'gemini'],
] as const)
  test(`a photo of a label fills in a food (${way}, read by ${aiProvider})`, async ({ open }) => {
    const byServer = aiProvider === 'its server';
    if (byServer) Object.assign(process.env, { AI_PROVIDER: 'openai', AI_API_KEY: MODEL_KEY });
    try {
      const aiApiKey = byServer ? '' : MODEL_KEY;
      const app = await open(way, { settings: { aiEnabled: true, aiProvider, aiApiKey } });
      const { page } = app;
      await openFood(page);
      const label = { name: 'Oat bar', portion: 30, unit: 'g', per_serving: false, calories: 500 };
      const buffer = await photoOfLabel(label);
      // The phone's camera needs its picture before the tap that asks for one.
      if (app instanceof PhoneApp) app.phone.camera.picture = buffer;
      // Waiting has to begin before the tap, or the file chooser could open unnoticed. So the
      // promise is kept here and awaited after the tap; a phone has none, and the optional call
      // below is skipped.
      const chooser = app instanceof PhoneApp ? null : page.waitForEvent('filechooser');
      await tap(page, 'Scan nutrition label');
      await (await chooser)?.setFiles({ name: 'label.jpg', mimeType: 'image/jpeg', buffer });
      // The model's stand-in needs some seconds.
      await expect(field(page, 'Name *')).toHaveValue('Oat bar', { timeout: 30_000 });
      await field(page, 'Serving Size').fill('30');
      // The label gives 500 for 100 g and not per serving, so 30 g come to 150.
      await expect(field(page, /^Calories/)).toHaveValue('150');
    } finally {
      // The environment belongs to the whole process, so the settings are removed even after a
      // failure, or later tests would inherit them.
      delete process.env.AI_PROVIDER;
      delete process.env.AI_API_KEY;
    }
  });

test('saving again after an error makes no second food', async ({ open, server }) => {
  const { page } = await open('web');
  await addFood(page);
  await field(page, 'Name *').fill('Tofu');
  // The diary refuses once, which fails the save after the food itself may already be stored. The
  // second save has to go on with that food instead of creating another.
  server.faults.answer('PUT /api/diary/:date', 400, { error: 'Not now' }, 1);
  await tap(page, 'Save');
  await expect(page.getByText('Save failed: Not now')).toBeVisible();
  await field(page, /^Calories/).click();
  // Inserts the text in one go without key presses, much as pasting does. Of the two energies the
  // field has to take the 76 kcal, not the 318 kJ.
  await page.keyboard.insertText('318 kJ / 76 kcal');
  await expect(field(page, /^Calories/)).toHaveValue('76');
  await tap(page, 'Save');
  await expect(breakfast(page)).toContainText(/Tofu.*76/s);
  expect(await server.anybody.get('/foods')).toMatchObject([
    { name: 'Tofu', nutrition: { calories: 76 } },
  ]);
});

test('a shared food can only be read, and is copied to be changed', async ({ open, server }) => {
  const anna = await server.signUp('anna');
  const { id } = await anna.post('/foods', cola);
  // No single people are listed; sharing with the group is enough for ben to open the food.
  await anna.call('PATCH', `/foods/${id}/share`, { visibility: 'group', user_ids: [] });
  const { page } = await open('web', { account: 'ben' });
  await openFood(page, id);
  await expect(page.getByText('Shared by anna — read only')).toBeVisible();
  await expect(field(page, 'Name *')).toBeDisabled();
  await tap(page, 'Save to My Catalog');
  await expect(page.getByText('Saved a copy to your catalog')).toBeVisible();
  const ben = await server.signUp('ben');
  // One entry in ben's own list is the copy. The food that anna shares isn't counted there.
  expect(await ben.get('/foods')).toMatchObject([{ name: 'Cola' }]);
});

test('an editor that can’t read its food doesn’t offer a new one', async ({ open, server }) => {
  const { page } = await open('web', { foods: [cola] });
  const [{ id }] = (await server.anybody.get('/foods')) as [Food];
  // One failure is enough: the first read shows Retry, and the next one gets the real answer.
  server.faults.answer('GET /api/foods/:id', 503, { error: 'Not now' }, 1);
  await openFood(page, id);
  await tap(page, 'Retry');
  await expect(field(page, 'Name *')).toHaveValue('Cola');
});

test('the editor is accessible', async ({ open }) => {
  // The spread is shallow, so this nutrition replaces cola's calories and fat altogether.
  const foods = [{ ...cola, nutrition: { sodium: 400 }, alt_units: [{ abbr: 'can', grams: 330 }] }];
  const settings = { foodCategories: ['Drinks'], disableAnimations: true };
  const { page } = await open('web', { foods, settings });
  await addFood(page);
  // Saving without a name is meant to fail, so that the error message is on the page during the
  // check. The steps below add open folds, all nutrients and the barcode warning for the same
  // reason.
  await tap(page, 'Save');
  await expect(page.getByText('Please enter a name')).toBeVisible();
  for (const fold of await page.locator('summary').all()) await fold.click();
  await tap(page, 'Show All Nutrients');
  await field(page, 'Barcode').fill('12345');
  await field(page, /^Sodium/).fill('500');
  await tap(page, 'Drinks');
  // The warning comes from the barcode typed above. It has to have arrived before the page is
  // examined.
  await expect(page.getByText('You already have a food')).toBeVisible();
  await expectAccessible(page);
});
