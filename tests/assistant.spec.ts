/*
 * Plays through the AI chat in a browser: a sentence or a photo goes in, and a diary entry or a
 * food card must come out. The helpers at the top find the parts of the page by role and name, and
 * the tests combine them. Messages and photos carry the name of a tool with its arguments as JSON,
 * so the expected texts and numbers can be read off the input. The other tests cover keys and
 * providers, the place of the panel, accessibility and a long history.
 */
import type { Page } from '@playwright/test';
import { MODEL_KEY } from '../dev/services/models';
import { expect, test } from './journey';
import { photoOfCode } from './photos';
import { expectAccessible } from './support/accessible';

const face = (page: Page) => page.getByRole('button', { name: 'Open AI coach' });
const panel = (page: Page) => page.getByRole('dialog', { name: 'AI Coach Chat' });
const field = (page: Page) => panel(page).getByPlaceholder('Ask me anything…');
const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const meal = (page: Page, name: string) => page.getByRole('region', { name });

async function say(page: Page, words: string) {
  await field(page).fill(words);
  await field(page).press('Enter');
}

/**
 * Meal 1 is expected as Lunch, and the 380 and the name must come back both in the chat and in the
 * diary.
 */
const lunch = 'Lunch was log_quick_calories {"kcal":380,"meal":1,"name":"Pizza"}';
const logged = (page: Page) =>
  panel(page).getByText('Logged 380 kcal to Lunch: Pizza', { exact: true });

// Pairs each way of running the app with a different provider. Three runs thus cover three ways
// and three providers, but not every combination.
for (const [way, aiProvider] of [
  ['web', 'claude'],
  ['phone with server', 'openai'],
  ['phone alone', 'gemini'],
] as const)
  test(`after entering a key once, a sentence is logged to the diary (${way}, ${aiProvider})`, async ({
    open,
    server,
  }) => {
    const account = way === 'phone alone' ? undefined : 'anna';
    const app = await open(way, { account });
    const { page } = app;
    // Listening starts before the key is typed, so that a message logged while it is entered or
    // used is caught too.
    const heard: string[] = [];
    page.on('console', (message) => heard.push(message.text()));
    await page.evaluate(() => (location.hash = '#/settings/ai'));
    await page.getByText('Enable AI Assistant').click();
    await page.getByLabel('Provider').selectOption(aiProvider);
    await page.getByLabel('API Key').fill(MODEL_KEY);
    // No button saves the key. Leaving the field is the last step before the connection is
    // reported.
    await page.getByLabel('API Key').blur();
    await expect(page.getByText('Kivo AI connected, assistant is ready')).toBeVisible();
    await page.evaluate(() => (location.hash = '#/'));
    // The reload empties the page's memory, so the sentence below can be logged only if the key
    // was kept.
    await app.reload();

    await face(page).click();
    await say(page, lunch);
    await expect(logged(page)).toBeVisible();
    await panel(page).getByRole('button', { name: 'Close' }).click();
    await expect(meal(page, 'Lunch')).toContainText(/Pizza.*380/s);

    // Puts stored values, requested paths and console messages into one string, so that a single
    // check covers the places where the key could show up in plain text.
    const plain = await page.evaluate(() => JSON.stringify({ ...localStorage }));
    const addresses = server.faults.requests.map(({ path }) => path).join();
    expect([plain, addresses, ...heard].join()).not.toContain(MODEL_KEY);
    // Only the two ways with an account go on. There the conversation must still be shown after
    // another reload.
    if (way === 'phone alone') return;
    await app.reload();
    await face(page).click();
    await expect(logged(page)).toBeVisible();
  });

test('a photo of a plate becomes a food and an entry (by the model of the server)', async ({
  open,
}) => {
  // The variables belong to the whole process. They are set before the app opens and deleted in
  // `finally`, or else a failed test would leave them to the tests after it.
  Object.assign(process.env, { AI_PROVIDER: 'gemini', AI_API_KEY: MODEL_KEY });
  try {
    const app = await open('phone with server', { account: 'anna' });
    const { page } = app;
    const stew = { name: 'Stew', brand: 'Canteen', portion: 350, nutrition: { calories: 410 } };
    app.phone.camera.picture = await photoOfCode(`propose_food ${JSON.stringify(stew)}`);
    await face(page).click();
    await tap(page, 'Attach Image');
    await page.getByRole('menuitem', { name: 'Camera' }).click();
    await expect(panel(page).getByAltText('Attached')).toBeVisible();
    await tap(page, 'Send');
    const card = panel(page).getByRole('region', { name: 'Stew' });
    await expect(card).toContainText(/Stew — Canteen.*Per 350 g.*410/s);
    await page.emulateMedia({ reducedMotion: 'no-preference' });
    await say(page, 'How am I doing?');
    // A ratio of 1 asks for the whole heading to be in view, with motion allowed, after the chat
    // has grown by a question and its answer.
    await expect(panel(page).getByText("TODAY'S SUMMARY")).toBeInViewport({ ratio: 1 });
    const save = card.getByRole('button', { name: 'Save & Add to Diary' });
    // The card can't be saved until a meal is chosen under "Log to".
    await expect(save).toBeDisabled();
    await card.getByLabel('Log to').selectOption('Dinner');
    // A double click must save once. The count of 1 in Dinner below would be 2 if both clicks were
    // taken.
    await save.dblclick();
    await expect(card).toContainText('Saved Stew to your foods + logged to Dinner');
    await app.pressBack();
    await expect(panel(page)).toBeHidden();
    await expect(meal(page, 'Dinner').getByText('Stew')).toHaveCount(1);

    await page.evaluate(() => (location.hash = '#/settings/ai'));
    await expect(page.getByText('Configured via environment variables')).toBeVisible();
    await expect(page.getByRole('switch', { name: 'Enable AI Assistant' })).toBeDisabled();
    await expect(page.getByLabel('API Key')).toBeHidden();
  } finally {
    delete process.env.AI_PROVIDER;
    delete process.env.AI_API_KEY;
  }
});

test('Kivo’s face stays where it was put, its panel opens beside it, and a cleared chat is gone', async ({
  open,
}) => {
  const settings = { aiEnabled: true, aiApiKey: MODEL_KEY };
  const app = await open('web', { settings });
  const { page } = app;
  await page.setViewportSize({ width: 1440, height: 900 });
  await face(page).click();
  await expect(panel(page)).toBeInViewport({ ratio: 1 });
  await expect.poll(() => panel(page).boundingBox()).toMatchObject({ x: 1000, y: 88 });

  // The wait begins before the click that causes the event, because an event that has already
  // passed would be missed.
  const chooser = page.waitForEvent('filechooser');
  await tap(page, 'Attach Image');
  await page.getByRole('menuitem', { name: 'Gallery' }).click();
  const soup = { name: 'Soup', meal: 1, serving_grams: 250, nutrition: { calories: 180 } };
  const buffer = await photoOfCode(`propose_quick_calories ${JSON.stringify(soup)}`);
  await (await chooser).setFiles({ name: 'a.jpg', mimeType: 'image/jpeg', buffer });
  await panel(page).getByAltText('Attached').waitFor();
  await field(page).press('Enter');
  await tap(page, 'Add to Diary');
  await expect(panel(page).getByText('Logged 180 kcal to Lunch')).toBeVisible();
  await expect(meal(page, 'Lunch')).toContainText('Soup');
  await tap(page, 'Clear Conversation');
  // `tap` matches names exactly, so this is the button that confirms and not "Clear Conversation".
  await tap(page, 'Clear');
  await expect(panel(page).getByText("Hi, I'm Kivo!")).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(panel(page)).toBeHidden();

  await face(page).hover();
  await page.mouse.down();
  // Moves in four steps, as a dragging hand does. Letting go must not count as a click, so the
  // panel has to stay hidden.
  await page.mouse.move(100, 300, { steps: 4 });
  await page.mouse.up();
  await expect(panel(page)).toBeHidden();
  await app.reload();
  // The face was held at its centre and let go at 100, 300. Its corner at 70, 270 lies 30 pixels
  // to the left and above.
  await expect.poll(() => face(page).boundingBox()).toMatchObject({ x: 70, y: 270 });
  await face(page).click();
  await expect(panel(page).getByText("Hi, I'm Kivo!")).toBeVisible();
  // The panel's left edge lines up with that of the face at 70, and its top is at 244.
  await expect.poll(() => panel(page).boundingBox()).toMatchObject({ x: 70, y: 346 - 102 });
});

test('the key of one provider is never sent to another, and comes back with its provider', async ({
  open,
}) => {
  const { page } = await open('web', { settings: { aiEnabled: true } });
  await page.evaluate(() => (location.hash = '#/settings/ai'));
  const key = page.getByLabel('API Key');
  const provider = page.getByLabel('Provider');
  await key.fill('meant for another');
  await key.blur();
  await expect(page.getByText('Not connected: invalid x-api-key')).toBeVisible();
  await provider.selectOption('openai');
  // A key that was refused stays in the field when the provider changes. The key that connects
  // below doesn't: for the next provider the field is empty.
  await expect(key).toHaveValue('meant for another');
  await expect(page.getByLabel('Model')).toHaveValue('gpt-5.6-luna');

  await key.fill(MODEL_KEY);
  await key.blur();
  await expect(page.getByText('Kivo AI connected, assistant is ready')).toBeVisible();
  await provider.selectOption('gemini');
  await expect(key).toHaveValue('');
  await page.reload();
  await provider.selectOption('openai');
  await expect(key).toHaveValue(MODEL_KEY);
});

test('the assistant is accessible', async ({ open }) => {
  const settings = { aiEnabled: true, aiApiKey: MODEL_KEY, disableAnimations: true };
  const { page } = await open('web', { settings });
  await face(page).click();
  await say(page, lunch);
  await logged(page).waitFor();
  await say(page, 'propose_food {"name":"Stew","nutrition":{"calories":410}}');
  await panel(page).getByText('Save to Foods').waitFor();
  await expectAccessible(page);
});

test('a long conversation is drawn from its end, and more of it when somebody scrolls up', async ({
  open,
  server,
}) => {
  // Each message is awaited before the next is sent, so that the history has them in the order of
  // their numbers.
  for (let number = 1; number <= 250; number++)
    await server.anybody.post('/ai/history', { role: 'user', content: `Question ${number}.` });
  const { page } = await open('phone with server', {
    settings: { aiEnabled: true, aiApiKey: MODEL_KEY },
  });
  await face(page).click();
  await expect(panel(page).getByText('Question 250.')).toBeInViewport();
  const messages = panel(page).getByText(/^Question/);
  // Of 250 questions, 151 to 250 are drawn first. Scrolling to number 151 adds 51 to 150, which
  // makes 200, and number 151 must stay in view although a hundred messages now stand above it.
  await expect(messages).toHaveCount(100);
  await messages.first().scrollIntoViewIfNeeded();
  await expect(messages).toHaveCount(200);
  await expect(panel(page).getByText('Question 151.')).toBeInViewport();
});
