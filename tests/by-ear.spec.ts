/*
 * Follows the app as somebody does who uses the keyboard and a screen reader. Some tests press
 * buttons with Enter and check which element has the focus afterwards, above all when the pressed
 * button disappears. Others check what live regions announce: `listen` collects the announcements
 * inside the page, and the tests compare the list with what should have been said. The rest look
 * at names, descriptions and the messages during a slow request.
 */
import type { Locator, Page } from '@playwright/test';
import { localDateStr } from '@/domain/dates';
import { MODEL_KEY } from '../dev/services/models';
import { sample } from '../tools/sample';
import { expect, test } from './journey';

/**
 * A string has to match the whole name, so "Start" doesn't find "Start Time". A pattern is for
 * names whose end may vary.
 */
const button = (page: Page | Locator, name: string | RegExp) =>
  page.getByRole('button', { name, exact: typeof name === 'string' });

test('a button that disappears leaves the keyboard where it was', async ({ open, server }) => {
  const settings = { fastingEnabled: true, diaryShowActivity: true };
  const contents = sample(localDateStr(new Date()));
  const { page } = await open('web', { ...contents, settings, account: 'ada' });
  // Changes only the hash, so the app goes on running and isn't loaded again.
  const show = (path: string) => page.evaluate((path) => (location.hash = `#${path}`), path);

  // `press` focuses the button first. "Start" then gives way to "End Fast", which must take over
  // the focus instead of losing it to the page.
  await button(page, 'Start').press('Enter');
  await expect(button(page, 'End Fast')).toBeFocused();

  await button(page, 'Log Water').press('Enter');
  await button(page, 'Custom').press('Enter');
  await page.keyboard.type('330');
  await page.keyboard.press('Enter');
  await expect(button(page, 'Custom')).toBeFocused();
  // The removed entry takes its own button along, so the focus has to move to a neighbour that is
  // still there.
  await button(page, /^Remove 250/)
    .first()
    .press('Enter');
  await expect(button(page, /^500 ml/)).toBeFocused();
  // Who goes on at once goes on from the button that opened the sheet.
  await page.keyboard.press('Escape');
  await page.keyboard.press('Tab');
  await expect(button(page, 'Nutrition Summary')).toBeFocused();
  // One step back must lead to "Log Water", which shows that the Tab before it started from there.
  await page.keyboard.press('Shift+Tab');
  await expect(button(page, 'Log Water')).toBeFocused();

  await button(page, 'Add Activity').press('Enter');
  // Nothing was entered yet, so the focus goes to the field that has to be filled in.
  await button(page, 'Add to Diary').press('Enter');
  await expect(page.getByRole('textbox', { name: 'Activity' })).toBeFocused();
  await button(page, 'Browse activity compendium').press('Enter');
  await button(page, /^Running 10/).press('Enter');
  await expect(button(page, 'All categories')).toBeFocused();

  await show('/profile');
  await button(page, 'Set Password').press('Enter');
  await expect(page.getByLabel('New password', { exact: true })).toBeFocused();

  await show('/settings/diary');
  await button(page, 'Remove meal: Breakfast').press('Enter');
  // Breakfast's row is gone, and the focus lands on the row that follows it.
  await expect(button(page, 'Move Lunch')).toBeFocused();

  await show('/settings/backup');
  // Without the delay "Working…" could be gone before the check sees it. The button must have the
  // focus again once its old name is back.
  server.faults.delay('POST /api/*', 400);
  await button(page, 'Create Backup').press('Enter');
  await expect(button(page, 'Working…')).toBeVisible();
  await expect(button(page, 'Create Backup')).toBeFocused();
});

test('what opens and what changes is said', async ({ open }) => {
  const contents = sample(localDateStr(new Date()));
  const { page } = await open('web', { ...contents, settings: { fastingEnabled: true } });
  const said = (text: string | RegExp) => page.getByRole('status').filter({ hasText: text });
  await expect(page).toHaveTitle('Diary · Zelvora');

  await button(page, 'Log Water').press('Enter');
  await button(page, /^Small Bottle/).press('Enter');
  await expect(said('1,250 ml')).toBeVisible();
  await page.keyboard.press('Escape');
  // Finds elements by the attribute itself. An element that has only the status role is found by
  // `said` and not by this.
  const live = (text: string) => page.locator('[aria-live]').filter({ hasText: text });
  await page.setViewportSize({ width: 1440, height: 900 });
  await button(page, '+ 250 ml').press('Enter');
  // The amount was 1,250 ml, and 250 more make 1,500. A count of 1 rules out that the wide layout
  // has a second live region with the same words.
  await expect(live('1,500 ml of 2,000 ml')).toHaveCount(1);
  await page.setViewportSize({ width: 390, height: 844 });

  await button(page, 'Previous Day').press('Enter');
  await expect(live('Yesterday')).toBeVisible();

  await button(page, 'Statistics').press('Enter');
  await expect(page).toHaveTitle('Statistics · Zelvora');
  await expect(said(/^Statistics$/)).toHaveCount(1);
  // Each number comes after its name.
  await expect(page.getByRole('main').locator('dl').first()).toHaveText(
    /^\s*Average\s*[\d,.]+\s*kcal\s*Min\s*[\d,.]+\s*kcal\s*Max\s*[\d,.]+\s*kcal/,
  );
});

/** Notes what a screen reader says by itself. */
async function listen(page: Page): Promise<() => Promise<string[]>> {
  // The list stays in the page, and out here there is only a handle to it. Loading another
  // document would end both the observer and the list, so the tests move on without a reload after
  // calling `listen`.
  const said = await page.evaluateHandle(() => {
    const said: string[] = [];
    new MutationObserver((changes) => {
      // Added nodes are looked at one by one. If there are none, as when a text changes in place,
      // the changed node itself is taken.
      for (const { target, addedNodes } of changes)
        for (const node of addedNodes.length ? addedNodes : [target]) {
          // A text node has no `closest`, so the search for the live region begins at its parent.
          const element = node instanceof Element ? node : node.parentElement;
          const live = element?.closest('[aria-live], [role="status"]');
          // Works on a copy, because taking out the hidden part would otherwise change the page
          // under test.
          const copy = node.cloneNode(true);
          if (copy instanceof Element) copy.querySelector('[aria-hidden]')?.remove();
          // A label replaces the content, as it does for a screen reader. The text counts only
          // where there is no label.
          const text = element?.getAttribute('aria-label') ?? copy.textContent!.trim();
          if (text && live && live.getAttribute('aria-live') !== 'off') said.push(text);
        }
    }).observe(document.body, { subtree: true, childList: true, characterData: true });
    return said;
  });
  // Each call fetches the list as it is at that moment, which lets `expect.poll` ask until the
  // words have come.
  return () => said.jsonValue();
}

test('what happens is said once @chromium', async ({ open }) => {
  const settings = { diaryShowCompletion: true, mealNames: ['Lunch'], notifMealReminders: true };
  const { page } = await open('web', { settings });
  const navigation = page.getByRole('navigation', { name: 'Main navigation' });
  await button(page, 'Mark Day Complete').waitFor();
  // The name of the first screen has to be announced before `listen` starts. Otherwise it could
  // end up in the list, which is compared as a whole.
  await expect(page.getByRole('status').filter({ hasText: /^Diary$/ })).toHaveCount(1);

  const said = await listen(page);
  await button(page, /^Day Notes/).press('Enter');
  // Types ten characters one by one. Together with leaving the field they may cause a single
  // "Saving…", not one for each key.
  await page.getByRole('textbox', { name: 'Day Notes' }).pressSequentially('Slept well');
  await page.keyboard.press('Tab');
  await expect.poll(said).toEqual(['Saving…']);
  await button(page, 'Mark Day Complete').press('Enter');
  await button(page, 'Close Anyway').press('Enter');
  await expect(page.getByLabel('Day marked complete')).toBeVisible();
  await expect.poll(said).toEqual(['Saving…', 'Day marked complete']);
  await button(navigation, 'Settings').press('Enter');
  await expect.poll(said).toContain('Settings');
  // The open section gets the focus, and so it is read already.
  await button(page.getByRole('main'), 'Diary').press('Enter');
  await expect(page.getByRole('group', { name: 'Diary', exact: true })).toBeFocused();
  // Who leaves sooner hears the name, because the focus no longer reads it.
  await page.waitForTimeout(500);
  await button(navigation, 'Diary').press('Enter');
  // The list has "Diary" once, for the screen. The settings section of the same name got the focus
  // and must not be announced on top of that.
  await expect.poll(said).toEqual(['Saving…', 'Day marked complete', 'Settings', 'Diary']);
});

test('in a wide window the keyboard stays in place, and each change is said', async ({ open }) => {
  const template = { id: 1, name: 'Summer', createdAt: '2026-05-01T08:00:00Z', goals: {} };
  const foods = [{ name: 'Soup', nutrition: { calories: 60 } }];
  const { page } = await open('web', { foods, settings: { goalTemplates: [template] } });
  await page.setViewportSize({ width: 1440, height: 900 });
  await button(page, '+ Custom').waitFor();
  await expect(page.getByRole('status').filter({ hasText: /^Diary$/ })).toHaveCount(1);
  const said = await listen(page);
  await button(page, '+ Custom').press('Enter');
  await page.keyboard.type('330');
  await page.keyboard.press('Enter');
  await expect(button(page, '+ Custom')).toBeFocused();
  // Compares the whole list, so the new amount must be the only thing said, and said once.
  await expect.poll(said).toEqual(['330 ml of 2,000 ml']);

  await button(page, 'Goals').press('Enter');
  await expect.poll(said).toContain('Your Goals');
  await button(page, 'Templates').press('Enter');
  await expect.poll(said).toContain('Templates');
  await button(page, 'Delete template: Summer').press('Enter');
  await expect.poll(said).toContain('Deleted');

  // The whole nutrition label beside the list would be read for minutes.
  await button(page, 'Foods').press('Enter');
  await button(page, /^Soup/).press('Enter');
  await expect.poll(said).toContain('Preview: Soup');
  // Checked only after the preview was announced, because before that the label would be missing
  // in any case.
  expect((await said()).join()).not.toContain('Nutrition Facts');
});

test('long words are said whole, wherever they may be broken', async ({ open }) => {
  const { page } = await open('web', { settings: { language: 'ru' } });
  await button(page, 'Записать воду').click();
  await button(page, /^Маленькая бутылка/).waitFor();
  // U+00AD is the soft hyphen, which marks where a word may be broken. The snapshot holds names
  // and texts as assistive technology gets them, and the mark must not be in there.
  expect(await page.locator('body').ariaSnapshot()).not.toContain('\u00AD');
});

test('settings are said by their names, and then explained', async ({ open }) => {
  const settings = { fastingEnabled: true, fastingScheduleEnabled: true };
  const { page } = await open('web', { settings });
  await page.evaluate(() => (location.hash = '#/settings/diary'));
  await expect(page.getByRole('group', { name: 'Diary', exact: true })).toBeFocused();
  const time = button(page, 'Start Time');
  // The time is the description and not part of the name. The exact name "Start Time" in the
  // locator would fail if the value were added to it.
  await expect(time).toHaveAccessibleDescription('8:00 PM');
  const schedule = page.getByRole('switch', { name: 'Recurring Schedule', exact: true });
  await expect(schedule).toHaveAccessibleDescription(/^Auto-start a fast/);
});

test('Kivo’s chat says who speaks, and Smart Log opens without holding the face', async ({
  open,
}) => {
  const settings = { aiEnabled: true, aiApiKey: MODEL_KEY, quickLogEnabled: true };
  const { page } = await open('web', { settings });
  const face = button(page, /^Open AI coach/);
  await face.press('Enter');
  const chat = page.getByRole('log');
  await page.getByPlaceholder('Ask me anything…').press('H');
  await page.keyboard.press('Enter');
  await expect(chat).toContainText(/You:.*H.*Kivo:/s);
  // On a touch device the field's keyboard would cover the answer.
  await expect(chat).toBeFocused();

  await button(page, 'Smart Log').press('Enter');
  const sheet = page.getByRole('dialog', { name: /^Smart Log/ });
  await expect(sheet.getByRole('textbox')).toBeFocused();
  // Smart Log takes the place of the chat. Two dialogs at once would leave it unclear where Escape
  // leads, and here it must lead back to the face.
  await expect(page.getByRole('dialog')).toHaveCount(1);
  await page.keyboard.press('Escape');
  await expect(face).toBeFocused();
});

test('a slow server keeps nobody waiting in silence', async ({ open, server }) => {
  await server.anybody.post('/auth/register', { username: 'Ada', password: 'Correct horse 1' });
  // Switches fasting on for the account beforehand, since the "Start" button is needed right after
  // signing in.
  await (await server.signUp('Ada')).put('/settings', { key: 'fastingEnabled', value: true });
  const { page } = await open('web');
  // Holds each POST for three seconds, long enough for the messages about waiting to appear. It
  // comes after the account is set up, which needs no delay.
  server.faults.delay('POST /api/*', 3000);
  await page.getByLabel('Username').fill('Ada');
  await page.getByLabel('Password', { exact: true }).fill('Correct horse 1');
  // Starts before Enter is pressed, so that the first announcement isn't missed.
  const said = await listen(page);
  await page.keyboard.press('Enter');
  await expect.poll(said).toContain('Signing in…');
  // The button comes with the diary, so this waits until the sign-in is through. The start of the
  // fast is then slow as well and needs its own message.
  await button(page, 'Start').press('Enter');
  await expect.poll(said).toContain('Please wait…');

  // Going by the hash keeps the document, and with it the list that `said` reads.
  await page.evaluate(() => (location.hash = '#/foods/edit'));
  await page.getByRole('textbox', { name: 'Name' }).fill('Oats');
  await button(page, 'Save').press('Enter');
  await expect.poll(said).toContain('Saving…');
});
