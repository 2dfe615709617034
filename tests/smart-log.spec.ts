/*
 * Follows a spoken meal from pressing Kivo's face to the diary. Each test sets the sentence with
 * speak and then uses hold, which presses, waits until the app listens, and releases. What was
 * understood appears as rows in a sheet, where it can be corrected, and reaches the diary only
 * when it is confirmed. A phone takes the sentence from its own speech object, while a browser
 * gets a replacement for its recognizer.
 */
import type { Page } from '@playwright/test';
import { MODEL_KEY } from '../dev/services/models';
import type { App, PhoneApp } from './apps';
import { expect, test, ways } from './journey';
import { expectAccessible } from './support/accessible';

const settings = { aiEnabled: true, aiApiKey: MODEL_KEY, quickLogEnabled: true };
const egg = { name: 'Eggs', portion: 50, unit: 'g', nutrition: { calories: 72 } };
const toast = { name: 'Toast', portion: 30, unit: 'g', nutrition: { calories: 80 } };

const face = (page: Page) => page.locator('.ai-fab');
const sheet = (page: Page) => page.getByRole('dialog', { name: 'Smart Log' });
const chat = (page: Page) => page.getByRole('dialog', { name: 'AI Coach Chat' });

/** Makes the device hear this sentence whenever it listens. */
async function speak(app: App, sentence: string) {
  if ('phone' in app) return void ((app as PhoneApp).phone.speech.sentence = sentence);
  await app.page.evaluate((transcript) => {
    class Recognizer {
      onresult = (_: object) => {};
      onend = () => {};
      start() {}
      abort() {}
      /**
       * A result arrives only on stop, and always before the end is reported. With abort nothing
       * is heard, which is what a cancelled press needs.
       */
      stop() {
        this.onresult({ results: [[{ transcript }]] });
        this.onend();
      }
    }
    Object.assign(window, { SpeechRecognition: Recognizer });
  }, sentence);
}

/** Presses Kivo's face until the app listens, and lets go some pixels to the left of it. */
async function hold(app: App, away = 0) {
  const { page } = app;
  // The press starts in the middle of the face; with away at 120 the release is 120 pixels further
  // left, and the app has to offer cancelling before the finger lifts.
  const { x, y, width, height } = (await face(page).boundingBox())!;
  await page.mouse.move(x + width / 2, y + height / 2);
  await page.mouse.down();
  await page.getByText('Listening… release to log').waitFor();
  // Nobody lets go before they have spoken.
  if ('phone' in app)
    await expect.poll(() => (app as PhoneApp).phone.speech.isListening).toBe(true);
  await page.mouse.move(x + width / 2 - away, y + height / 2, { steps: 3 });
  if (away) await expect(page.getByText('✕ Release to cancel')).toBeVisible();
  await page.mouse.up();
}

for (const way of ways)
  test(`breakfast can be spoken, checked and logged with one tap (${way})`, async ({ open }) => {
    // A phone alone works without an account, so none is named for it.
    const account = way === 'phone alone' ? undefined : 'anna';
    const app = await open(way, { account, settings, foods: [egg, toast] });
    const { page } = app;
    await speak(app, 'for breakfast two eggs, toast and a glass of water');
    await hold(app);
    await expect(sheet(page).getByRole('region')).toHaveCount(3);
    // Two eggs of 50 g and 72 kcal make 100 g and 144 kcal.
    await expect(sheet(page).getByRole('region', { name: 'Eggs' })).toContainText(
      /Local.*144 kcal · 100g/s,
    );
    await expect(chat(page)).toBeHidden();
    const breakfast = page.getByRole('region', { name: 'Breakfast' });
    // As long as the sheet is open, nothing may be in the diary.
    await expect(breakfast).not.toContainText('Eggs');

    // The second click of a double click must not log the meal again; the count of one after the
    // reload proves it.
    await sheet(page).getByRole('button', { name: 'Add 3 to Diary' }).dblclick();
    await expect(page.getByText('Logged 3 items')).toBeVisible();
    await expect(sheet(page)).toBeHidden();
    await app.reload();
    await expect(breakfast).toContainText(/Eggs.*144.*Toast.*80/s);
    await expect(breakfast.getByText('Eggs')).toHaveCount(1);
  });

test('sliding the finger away logs nothing, and "hello" is no food', async ({ open, server }) => {
  const app = await open('web', { settings });
  const { page } = app;
  // The list is read anew at each call, because requests keep being added to it.
  const asked = () => server.faults.requests.filter(({ path }) => path.includes('/messages'));
  await speak(app, 'hello');
  await hold(app, 120);
  await expect(page.getByText('Release to')).toBeHidden();
  expect(asked()).toHaveLength(0);

  // The same sentence is now released on the face: it costs one request, finds no food, and opens
  // neither sheet nor chat.
  await hold(app);
  await expect(page.getByText('Couldn\'t find any food in "hello"')).toBeVisible();
  expect(asked()).toHaveLength(1);
  await expect(sheet(page)).toBeHidden();
  await expect(chat(page)).toBeHidden();
  await face(page).click();
  await expect(chat(page)).toBeVisible();
});

test('wrong matches, amounts and rows can be corrected in an accessible sheet', async ({
  open,
}) => {
  const foods = [egg, { ...egg, name: 'Eggs, fried', nutrition: { calories: 95 } }];
  const app = await open('web', { settings: { ...settings, disableAnimations: true }, foods });
  const { page } = app;
  await speak(app, '2 eggs and xyzzy');
  await hold(app);
  const row = sheet(page).getByRole('region').first();
  const swap = row.getByText('Swap match (2)');
  const place = await swap.boundingBox();
  await swap.click();
  // The list that opens puts no other food under the finger.
  expect(await swap.boundingBox()).toEqual(place);
  await expectAccessible(page, '[role=dialog]');
  await row.getByRole('button', { name: 'Eggs, fried' }).click();
  // The amount stays at two pieces when the match changes: 2 × 95 = 190 kcal for 100 g.
  await expect(row).toContainText('190 kcal · 100g');
  // 75 g are one and a half portions: 1.5 × 95 = 142.5, shown as 143 kcal in the diary.
  await row.getByLabel('Amount').fill('75');
  await row.getByLabel('Meal').selectOption('Dinner');
  // The word that matches no food has its own row, and removing it leaves one item to add.
  await sheet(page).getByRole('region', { name: 'xyzzy' }).getByLabel('Remove').click();
  await sheet(page).getByRole('button', { name: 'Add 1 to Diary' }).click();
  await expect(page.getByRole('region', { name: 'Dinner' })).toContainText(/Eggs, fried.*143/s);
});

test('slices weigh what a foreign packet says, whether they are said or typed', async ({
  open,
}) => {
  // Two slices weigh 2 × 45 = 90 g, and 224 kcal per 100 g make 201.6, shown as 202.
  const bread = {
    name: 'Roggenbrot',
    portion: 100,
    unit: 'g',
    nutrition: { calories: 224 },
    alt_units: [{ abbr: 'scheiben', grams: 45 }],
  };
  const app = await open('web', { settings, foods: [bread] });
  const { page } = app;
  await speak(app, 'zum Frühstück zwei Scheiben Brot');
  await hold(app);
  await expect(sheet(page).getByRole('region', { name: 'Roggenbrot' })).toContainText(
    '202 kcal · 90g',
  );
  await page.keyboard.press('Escape');

  await page.getByRole('button', { name: 'Add food to Lunch' }).first().click();
  await page.getByRole('button', { name: /^Roggenbrot/ }).click();
  await page.getByRole('dialog').getByLabel('Serving Size').fill('2');
  await page.getByRole('dialog').getByLabel('Unit').click();
  // The packet's unit is "scheiben", but the English word has to find it, with the packet's 45 g
  // rather than a general weight.
  await page.keyboard.type('slice');
  await expect(page.getByRole('option')).toHaveText([/slice\s+45g/]);
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Add to Diary' }).click();
  await expect(page.getByRole('region', { name: 'Lunch' })).toContainText(/2 slices.*202 kcal/s);
});
