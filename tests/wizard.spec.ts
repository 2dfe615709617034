/*
 * Walks the setup wizard in a browser along four routes: a new server that wants an account, a
 * first account on a server with settings, a phone without a server, and a visit that goes back
 * and resumes in another tab. The questions stand in one table of titles and answers, which
 * answerAll walks to its end and the last test as far as the height. The heading is checked before
 * a question is answered, so one that is skipped or shown twice fails right there.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './journey';

const heading = (page: Page, name: string) => page.getByRole('heading', { name, exact: true });
const diary = (page: Page) => heading(page, 'Diary');
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

/** The field is filled in already, and its date has to give way to the typed one. */
async function typeBirthday(page: Page) {
  // The click puts the cursor into the field, and the digits then go to whatever has the focus.
  // Day and month are both 04, so the date is 1980-04-04 in either order.
  await page.getByLabel('When were you born?').click();
  await page.keyboard.type('04041980');
}

/** A height that can't be right is refused, and the field says why. */
async function typeHeight(page: Page) {
  const height = page.getByLabel('Height (cm)');
  await height.fill('20');
  // If 20 were accepted, the wizard would move on and the field with its description would be
  // gone. The 180 is only filled in, because the caller presses Next.
  await button(page, 'Next').click();
  await expect(height).toHaveAccessibleDescription(/^Enter a height/);
  await height.fill('180');
}

/** What the wizard asks after its welcome, and how the person answers. */
const QUESTIONS: [title: string, answer: (page: Page) => Promise<unknown>][] = [
  ['Measurement System', (page) => page.getByText('Metric').click()],
  ['What is your gender?', (page) => page.getByText('Male', { exact: true }).click()],
  ['When were you born?', typeBirthday],
  ['What is your height?', typeHeight],
  ['What is your weight?', (page) => page.getByLabel('Current Weight').fill('80')],
  ['What is your target weight?', (page) => page.getByLabel('Target Weight').fill('75')],
  ['How active are you?', (page) => page.getByText('Moderately Active').click()],
  ['Integrations', async () => {}],
  ['Stay on Track', async () => {}],
  ['Check For Updates', async () => {}],
];

/** Answers all questions. Each button gets a double tap, which counts as one. */
async function answerAll(page: Page) {
  for (const [title, answer] of QUESTIONS) {
    await expect(heading(page, title)).toBeVisible();
    await answer(page);
    // If the second tap counted too, the following question would be passed over and the next
    // round would miss its heading.
    await button(page, 'Next').dblclick();
  }
  await expect(heading(page, 'Your Daily Goals')).toBeVisible();
}

async function fillAccount(page: Page) {
  await page.getByLabel('Username *').fill('ada');
  await page.getByLabel('Password *', { exact: true }).fill('Correct horse 1');
  await page.getByLabel('Confirm *').fill('Correct horse 1');
}

test.describe('a new server', () => {
  test.use({ isNew: true });

  test('asks for an account and its person’s data, and is gone afterwards @chromium', async ({
    open,
    server,
  }) => {
    const { page } = await open('web');
    await expect(heading(page, 'Create Your Account')).toBeVisible();
    await expect(button(page, 'Get Started')).toBeDisabled();
    await fillAccount(page);
    const connect = server.faults.loseAnswer('POST /api/auth/*');
    await button(page, 'Get Started').click();
    await expect(page.getByText('Could not connect to server')).toBeVisible();
    connect();
    // The same name and password are sent again after the failure, and this has to lead to the
    // welcome and not to an error.
    await button(page, 'Get Started').click();
    await expect(heading(page, 'Welcome to Zelvora')).toBeVisible();
    // The account exists from here on, so neither Back nor a reload may lead to its form again.
    await expect(button(page, 'Back')).toBeHidden();
    await page.reload();
    await expect(heading(page, 'Welcome to Zelvora')).toBeVisible();
    await button(page, 'Get Started').dblclick();
    const heal = server.faults.answer('PUT /api/settings*', 503, '<h1>Not now</h1>');
    // Both faults stay on until their functions are called. The wizard therefore has to finish
    // while no settings can be saved.
    const hurry = server.faults.delay('PUT /api/settings*', 3000);
    await answerAll(page);
    await button(page, 'Finish').click();
    await expect(diary(page)).toBeVisible();
    // The wizard's steps must not stay in the history, or Back would lead from the diary into a
    // finished wizard.
    expect(await page.evaluate(() => navigation.canGoBack)).toBe(false);

    // The answers count, also if the page is closed before they have arrived.
    await page.close();
    heal();
    hurry();
    // A new page of the same context shares the closed one's storage, so it can still send the
    // answers that were kept there.
    await (await page.context().newPage()).goto(server.url);
    const ada = await server.signUp('ada');
    // The answers arrive some time after the page has opened, hence the polling. Settings that
    // aren't named here are ignored.
    await expect
      .poll(() => ada.get('/settings'))
      .toMatchObject({
        dob: '1980-04-04',
        height_cm: 180,
        weight_kg: 80,
        waterGoalMl: 3300,
        goals: { calories: expect.any(Object) },
      });
  });
});

test('the first account takes over the settings of the one user', async ({ open, server }) => {
  const { page } = await open('web', {
    settings: { energyUnit: 'kJ', mealNames: ['Früh', 'Spät'] },
  });
  await expect(heading(page, 'Früh')).toBeVisible();
  await page.goto(`${server.url}/#/wizard`);
  await page.getByRole('switch').click();
  await fillAccount(page);
  await button(page, 'Get Started').click();
  // The first press sends the account, and this one leaves the welcome, whose button has the same
  // name.
  await button(page, 'Get Started').click();
  await page.getByText('Metric').click();
  await button(page, 'Skip').click();
  await button(page, 'Skip for Now').click();

  const second = await open('web', { account: 'ada' });
  // The second browser knows only the account, so finding the meal name and kJ there shows that
  // the server keeps them for it.
  for (const browser of [page, second.page]) {
    await expect(heading(browser, 'Spät')).toBeVisible();
    await expect(browser.getByText('kJ').first()).toBeVisible();
  }
});

test('a phone without a server asks the same questions, and going back loses no answer @chromium', async ({
  open,
}) => {
  const app = await open('phone alone', { settings: { setupComplete: false } });
  const { page } = app;
  await button(page, 'Get Started').dblclick();
  await page.getByPlaceholder('Your name (optional)').fill('Ada');
  await button(page, 'Next').click();
  await expect(heading(page, 'Measurement System')).toBeVisible();
  // The phone's own back button is used here, and the name has to be there again without being
  // typed.
  await app.pressBack();
  await expect(page.getByPlaceholder('Your name (optional)')).toHaveValue('Ada');
  await button(page, 'Next').dblclick();
  await answerAll(page);
  await button(page, 'Finish').click();
  await expect(diary(page)).toBeVisible();
  // On the diary, Back asks before it leaves the app and doesn't reopen the wizard.
  await app.pressBack();
  await expect(page.getByText('Tap again to exit')).toBeVisible();
  await button(page, 'Settings').click();
  await expect(page.getByText('Ada')).toBeVisible();
  // The end of the setup has to outlast the app's process, or the wizard would come up again.
  await app.kill();
  await app.start();
  await expect(diary(page)).toBeVisible();
});

test('the browser’s back button goes one question back, and a closed tab continues where it was left', async ({
  open,
  server,
}) => {
  let { page } = await open('web');
  await page.evaluate(() => (location.hash = '#/wizard'));
  // Presses on through whatever comes before the first question of the table, so the number of
  // those steps doesn't matter here.
  while (!(await heading(page, 'Measurement System').isVisible()))
    await page.getByRole('button', { name: /^(Get Started|Next)$/ }).click();
  // The first four answers end with the height, so the weight is the open question afterwards.
  for (const [title, answer] of QUESTIONS.slice(0, 4)) {
    await expect(heading(page, title)).toBeVisible();
    await answer(page);
    await button(page, 'Next').click();
  }
  await expect(heading(page, 'What is your weight?')).toBeVisible();
  await page.goBack();
  await expect(heading(page, 'What is your height?')).toBeVisible();
  // The new tab gets only the server's address. It has to find the height and not the weight, so
  // the step back must have been saved as well.
  page = await page.context().newPage();
  await page.goto(server.url);
  await expect(page.getByLabel('Height (cm)')).toHaveValue('180');

  await button(page, 'Skip').click();
  await page.getByRole('alertdialog').getByRole('button', { name: /Skip/ }).click();
  await expect(diary(page)).toBeVisible();
  // Leaving by Skip has to clear the stored progress too, not only finishing.
  expect(await page.evaluate(() => localStorage.getItem('zv:wizard'))).toBeNull();
});
