/*
 * These tests drive the settings: the list of sections with its search, the sections themselves,
 * and the way back through the browser's history. The helpers at the top find rows by their
 * visible labels, and most tests enter through the main navigation or by changing the address.
 * Several tests set a width first, because a narrow window shows either the list or a section,
 * while a wide one shows both side by side.
 */
import type { Page } from '@playwright/test';
import { expect, test, ways } from './journey';
import { expectAccessible } from './support/accessible';

const title = (page: Page, name: string) => page.getByRole('heading', { level: 1, name });
const list = (page: Page) => page.getByRole('navigation', { name: 'Settings', exact: true });
const entry = (page: Page, name: string) => list(page).getByRole('button', { name, exact: true });
const search = (page: Page) => page.getByRole('searchbox');
/**
 * hasText finds a part of the label's text and ignores case. A name that fits two labels of a
 * section makes the action fail, as Playwright then finds two switches.
 */
const control = (page: Page, name: string) =>
  page.getByRole('main').locator('label').filter({ hasText: name }).getByRole('switch');
const select = (page: Page, name: string) =>
  page.getByRole('main').locator('label').filter({ hasText: name }).getByRole('combobox');
const back = (page: Page) =>
  page.getByRole('main').getByRole('button', { name: 'Back', exact: true });
const goTo = (page: Page, hash: string) =>
  page.evaluate((hash) => void (location.hash = hash), hash);

/**
 * Collects the rows that are highlighted from now on. A highlight lasts two seconds, so a test on a
 * busy machine could miss it.
 */
async function watchLights(page: Page) {
  // The observer reports changes of the class attribute only, so it must be in place before the
  // click that leads to the highlight. The list is kept on window and is therefore lost when the
  // page reloads.
  await page.evaluate(() => {
    const lit: string[] = ((window as { lit_?: string[] }).lit_ = []);
    new MutationObserver((changes) => {
      for (const { target } of changes)
        if ((target as Element).classList.contains('deep-link-highlight'))
          lit.push(target.textContent!.trim());
    }).observe(document.body, { subtree: true, attributeFilter: ['class'] });
  });
  // splice(0) empties the list while reading it, so each call returns only the rows lit since the
  // call before. With none it returns an empty string, which lets a poll go on.
  return () => page.evaluate(() => (window as { lit_?: string[] }).lit_?.splice(0).join());
}

async function openSettings(page: Page) {
  await page
    .getByRole('navigation', { name: 'Main navigation' })
    .getByRole('button', { name: 'Settings' })
    .click();
  await expect(title(page, 'Settings')).toBeVisible();
}

for (const way of ways)
  test(`a setting is found by a few letters, is highlighted, and keeps its value (${way})`, async ({
    open,
  }) => {
    const app = await open(way);
    const { page } = app;
    await openSettings(page);
    // The search, the highlight and both changes happen without a connection. It comes back only
    // before the reload, which must still show the changed values.
    await app.goOffline();
    await search(page).fill('thumb');
    // An array checks the number and the order of the entries too, so a third match would fail
    // here.
    await expect(list(page).getByRole('button')).toHaveText([/Diary/, /Foods/]);
    const lit = await watchLights(page);
    await entry(page, 'Foods').click();
    await expect(title(page, 'Foods')).toBeVisible();
    await expect.poll(lit).toMatch(/^Show Thumbnails/);

    const thumbnails = control(page, 'Show Thumbnails');
    await expect(thumbnails).toBeChecked();
    await page.getByText('Show Thumbnails').click();
    await expect(thumbnails).not.toBeChecked();
    await select(page, 'Meals Sort').selectOption('Most Used');
    await app.goOnline();
    await page.reload();
    await expect(thumbnails).not.toBeChecked();
    await expect(select(page, 'Meals Sort')).toHaveValue('most');
  });

test('changed settings show at once, also on other devices', async ({ open, server }) => {
  const { page } = await open('web', { account: 'ann' });
  const { page: phone } = await open('phone with server', { account: 'ann' });
  await goTo(phone, '#/settings/regional');
  await expect(select(phone, 'Energy')).toHaveValue('kcal');
  await goTo(page, '#/settings/regional');
  await select(page, 'Energy').selectOption('Kilojoules (kJ)');
  const ann = await server.signUp('ann');
  // The phone may reload only once the server has the new unit. Otherwise it could fetch kcal
  // again and the last check would fail by chance.
  await expect.poll(async () => (await ann.get('/settings')).energyUnit).toBe('kJ');
  await phone.reload();
  await expect(select(phone, 'Energy')).toHaveValue('kJ');
});

test('a setting that depends on another one shows only when it applies', async ({ open }) => {
  // USDA is stored as the default source but isn't enabled in these settings, so the selection at
  // the end must show "local" instead.
  const { page } = await open('web', { settings: { foodsDefaultSource: 'usda' } });
  await page.setViewportSize({ width: 800, height: 900 });
  await goTo(page, '#/settings/appearance');
  await expect(control(page, 'Persistent Sidebar')).toBeVisible();
  // At 800 pixels there is room for a fixed sidebar and its setting shows. At 767 it must be gone.
  await page.setViewportSize({ width: 767, height: 900 });
  await expect(control(page, 'Persistent Sidebar')).toBeHidden();
  await select(page, 'Theme').selectOption('Dark');
  await expect(page.locator('html')).toHaveAttribute('data-theme', 'dark');
  await select(page, 'Page Banners').selectOption('Off');
  await expect(select(page, 'Animation Style')).toBeHidden();
  await goTo(page, '#/settings/foods');
  await expect(select(page, 'Default Search Source')).toHaveValue('local');
});

test('looking at the settings changes none', async ({ open, server }) => {
  const { page } = await open('web');
  await page.setViewportSize({ width: 1280, height: 900 });
  await openSettings(page);
  const names = await list(page).locator('button > :not(.icon)').allTextContents();
  // An empty list would let the loop below pass without opening a section.
  expect(names.length).toBeGreaterThan(10);
  for (const name of names) {
    await entry(page, name).dispatchEvent('click');
    await expect(title(page, name)).toBeVisible();
    await expect(page.getByRole('main').locator('.card').first()).toBeVisible();
  }
  // The distance reads "mi" although nobody chose it. Such a default may be shown but not stored,
  // which the empty object below proves.
  await entry(page, 'Regional & Units').click();
  await expect(select(page, 'Distance')).toHaveValue('mi');
  // The app sets this one itself when it starts.
  const { timezone: _, ...stored } = await server.anybody.get('/settings');
  expect(stored).toEqual({});
});

test('typing in the search of an open section continues in the list', async ({ open }) => {
  const { page } = await open('web');
  await page.setViewportSize({ width: 900, height: 900 });
  await goTo(page, '#/settings/water');
  await expect(title(page, 'Water')).toBeVisible();
  await search(page).click();
  // The first letter already switches from the section to the list. The other letters must still
  // reach the search field, so the whole word has to be there afterwards.
  await page.keyboard.type('units');
  await expect(title(page, 'Settings')).toBeVisible();
  await expect(search(page)).toHaveValue('units');
  await expect(list(page).getByRole('button')).toHaveText([
    /Regional & Units/,
    /Diary/,
    /Custom Units/,
  ]);
  await page.keyboard.type('x');
  await expect(search(page)).toHaveValue('unitsx');
  await expect(page.getByText('No sections match "unitsx"')).toBeVisible();

  // The search text survives a reload, so the list is still filtered until the search is cleared.
  await page.reload();
  await expect(search(page)).toHaveValue('unitsx');
  await page.getByRole('main').getByRole('button', { name: 'Clear search' }).first().click();
  await expect(entry(page, 'Water')).toBeVisible();
});

test('on a wide screen each section shows its search results in turn', async ({ open }) => {
  const { page } = await open('web');
  await page.setViewportSize({ width: 1280, height: 900 });
  await openSettings(page);
  await entry(page, 'Water').click();
  await expect(title(page, 'Water')).toBeVisible();
  await search(page).fill('thumb');
  // Water has no match for "thumb" but stays in the list because it is the open section. Once
  // another section is opened, that reason is gone.
  await expect(list(page).getByRole('button')).toHaveText([/Diary/, /Water/, /Foods/]);
  const lit = await watchLights(page);
  for (const name of ['Diary', 'Foods']) {
    await entry(page, name).click();
    await expect(title(page, name)).toBeVisible();
    await expect(entry(page, name)).toHaveAttribute('aria-current', 'page');
    await expect.poll(lit).toMatch(/^Show Thumbnails/);
  }
  // A click on the section that is already open closes it and leads back to the plain settings.
  await entry(page, 'Foods').click();
  await expect(title(page, 'Settings')).toBeVisible();
});

test('going back returns to the same place in the list, and only once @chromium', async ({
  open,
}) => {
  const { page } = await open('web');
  await openSettings(page);
  const main = page.locator('main');
  const top = () => main.evaluate((element) => Math.round(element.scrollTop));
  await main.evaluate((element) => element.scrollTo(0, 90));
  await expect.poll(top).toBe(90);
  // A real click would first scroll the row into view if needed and so could change the 90 that
  // must be restored. A dispatched event leaves the position alone.
  await entry(page, 'Categories').dispatchEvent('click');
  await expect(title(page, 'Categories')).toBeVisible();
  expect(await top()).toBe(0);
  // Both clicks run in one go, before the page can change in between. If each of them went a step
  // back, the test would end up on the diary instead of the settings.
  await back(page).evaluate((button: HTMLElement) => {
    button.click();
    button.click();
  });
  await expect(title(page, 'Settings')).toBeVisible();
  await expect.poll(top).toBe(90);
  // A single step from the list leads to the diary, so opening and leaving the section has left no
  // extra step before the list.
  await page.goBack();
  await expect(title(page, 'Diary')).toBeVisible();
});

test('an unknown section in the address shows an error and no section', async ({ open }) => {
  const { page } = await open('web');
  const errors: Error[] = [];
  // Listening starts before the address changes, so that an exception thrown while the section
  // opens is collected too.
  page.on('pageerror', (error) => errors.push(error));
  await page.setViewportSize({ width: 1280, height: 900 });
  // Each plain JavaScript object inherits a property called "constructor". A lookup of sections by
  // name that doesn't exclude inherited properties would find something here.
  await goTo(page, '#/settings/constructor');
  await expect(title(page, 'constructor')).toBeVisible();
  await expect(list(page).locator('[aria-current]')).toHaveCount(0);
  await expect(page.getByRole('main').locator('.card')).toHaveCount(0);
  expect(errors).toEqual([]);
});

test('a suggestion that was dismissed stays away', async ({ open }) => {
  const { page } = await open('web');
  await page.setViewportSize({ width: 1280, height: 900 });
  await openSettings(page);
  // The patterns below start with ^ so that they match the card itself and not its button, whose
  // name begins with "Dismiss".
  const card = (name: string | RegExp) => page.getByRole('main').getByRole('button', { name });
  const theme = card(/^Choose a Theme/);
  const goals = card(/^Set Your Goals/);
  await expect(theme).toBeVisible();
  await card('Dismiss Set Your Goals').click();
  await expect(goals).toHaveCount(0);
  await page.reload();
  // The other card must be visible first. A count of 0 is also true for a page that hasn't drawn
  // its cards yet.
  await expect(theme).toBeVisible();
  await expect(goals).toHaveCount(0);
});

test('the settings are accessible', async ({ open }) => {
  // Without animations the checks don't meet a screen that is still moving or fading in.
  const { page } = await open('web', { settings: { disableAnimations: true } });
  await openSettings(page);
  await expectAccessible(page);
  await page.setViewportSize({ width: 1280, height: 900 });
  await entry(page, 'Appearance').click();
  await expect(select(page, 'Theme')).toBeVisible();
  await expectAccessible(page);
});

test('"back" leads from every section to the list, and from the list out of the settings @chromium', async ({
  open,
}) => {
  const { page } = await open('web');
  for (const width of [390, 1440]) {
    await page.setViewportSize({ width, height: 900 });
    await openSettings(page);
    for (const name of ['Diary', 'Water', 'Foods']) {
      // In the narrow window the open section takes the place of the list, so the next one can
      // only be reached through "back". In the wide window the list stays beside it and the
      // sections are switched directly.
      if (width < 1000 && name !== 'Diary') {
        await back(page).click();
        await expect(title(page, 'Settings')).toBeVisible();
      }
      await entry(page, name).click();
      await expect(title(page, name)).toBeVisible();
    }
    // Three sections were opened, but one step leads to the list and the next one to the diary.
    // Switching sections must not add a step for each of them.
    await page.goBack();
    await expect(title(page, 'Settings')).toBeVisible();
    await page.goBack();
    await expect(title(page, 'Diary')).toBeVisible();
  }
});

test('About leads to the licences of everything that the app contains', async ({ open }) => {
  const { page } = await open('web');
  await goTo(page, '#/settings/about');
  // The licences open in a new window, and the wait for it has to start before the click.
  const opened = page.waitForEvent('popup');
  await page.getByRole('link', { name: 'Open-source licences' }).click();
  const licences = await opened;
  // One each of the page, its fonts, the engines for barcodes, the names of emoji and the worker.
  for (const name of [
    'svelte',
    'variable/inter',
    'zxing-wasm',
    'emojibase-data',
    'workbox-precaching',
  ])
    await expect(licences.getByRole('heading', { name })).toBeVisible();
  await expect(licences.getByText('SIL OPEN FONT LICENSE').first()).toBeVisible();
  await expect(licences.getByText('net.zetetic:sqlcipher-android')).toBeVisible();
});

test('rows get a new place by dragging, and by a tap on their handle @chromium', async ({
  open,
}) => {
  const { page } = await open('web');
  await page.evaluate(() => (location.hash = '#/settings/diary'));
  const handle = (name: string) => page.getByRole('button', { name: `Move ${name}` });
  const question = page.getByRole('dialog');
  // Reads the order of the rows from the labels of their handles. slice(5) cuts off "Move " with
  // its space, so "Move Lunch" becomes "Lunch".
  const names = () =>
    page
      .getByRole('button', { name: /^Move / })
      .evaluateAll((all) => all.map((one) => one.getAttribute('aria-label')!.slice(5)));

  await handle('Breakfast').tap();
  // The choice names a place and the row that is there now. Breakfast moves from place 1 to 3, and
  // Lunch and Dinner each move up by one.
  await question.getByRole('button', { name: '3 · Dinner' }).click();
  await expect.poll(names).toEqual(['Lunch', 'Dinner', 'Breakfast', 'Snacks']);
  await expect(question).toBeHidden();

  // The places are measured only after the dialog has closed and the new order is shown, as older
  // ones would point at other rows.
  const from = (await handle('Snacks').boundingBox())!;
  const to = (await handle('Lunch').boundingBox())!;
  await page.mouse.move(from.x + 20, from.y + 20);
  await page.mouse.down();
  // With steps the mouse sends several moves instead of one jump, as a hand would. The first 40
  // pixels upwards start the drag, and the second move ends on the handle of Lunch, the first row.
  await page.mouse.move(from.x + 20, from.y - 20, { steps: 3 });
  await page.mouse.move(to.x + 20, to.y + 20, { steps: 5 });
  await page.mouse.up();
  await expect.poll(names).toEqual(['Snacks', 'Lunch', 'Dinner', 'Breakfast']);
  // Letting go of the mouse at the end of a drag must not count as a tap, which would open the
  // dialog.
  await expect(question).toBeHidden();
});
