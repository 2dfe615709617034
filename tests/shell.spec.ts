/*
 * These tests check the frame around the screens: navigation and menu, going back, scroll
 * positions, printing, the layout at different sizes, and what a phone adds, such as pulling to
 * refresh and its back button. Most of them open the app with prepared settings or data, move by
 * tabs or by the address, and wait for a screen's title before measuring. That wait matters,
 * because a check that something is hidden or at the top also passes on a screen that hasn't come
 * yet.
 */
import type { Page } from '@playwright/test';
import { localDateStr } from '@/domain/dates';
import { sampleGoals } from '../tools/sample';
import { expect, test, ways } from './journey';
import { expectAccessible } from './support/accessible';

const title = (page: Page, name: string) => page.getByRole('heading', { level: 1, name });
const tab = (page: Page, name: string) =>
  page.getByRole('navigation', { name: 'Main navigation' }).getByRole('button', { name });

/** Makes the screen so long that it scrolls. */
const lengthen = (page: Page) =>
  page.locator('main').evaluate((main) => {
    // The block is put into the page directly and the app knows nothing of it. Its 3000 pixels are
    // more than the height of any window used here.
    const list = document.createElement('div');
    list.style.height = '3000px';
    main.append(list);
  });

for (const way of ways)
  test(`every screen can be opened with a tap and left again (${way})`, async ({ open }) => {
    const { page } = await open(way);
    await expect(title(page, 'Diary')).toBeVisible();
    await tab(page, 'Foods').click();
    await expect(title(page, 'Foods')).toBeVisible();
    await expect(tab(page, 'Foods')).toHaveAttribute('aria-current', 'page');

    await page.getByRole('button', { name: 'Open menu' }).click();
    await page.getByRole('dialog').getByRole('button', { name: 'Goals' }).click();
    await expect(title(page, 'Goals')).toBeVisible();
    await expect(page.getByRole('dialog')).toBeHidden();

    // One step back leads from Goals to Foods and not to the opened menu, so the menu must leave
    // no step of its own in the history.
    await page.goBack();
    await expect(title(page, 'Foods')).toBeVisible();
    await page.reload();
    await expect(title(page, 'Foods')).toBeVisible();
  });

test('wellness gets its tab as soon as there is something to see', async ({ open }) => {
  const { page } = await open('web', { settings: { wellnessEnabled: true } });
  // The tab for the settings shows that the navigation is drawn. Only then does the missing tab
  // for wellness mean anything.
  await expect(tab(page, 'Settings')).toBeVisible();
  await expect(tab(page, 'Wellness')).toBeHidden();
  // The flag is written behind the app's back, so it takes effect only with the reload.
  await page.evaluate(() => localStorage.setItem('hv_garminEnabled', 'true'));
  await page.reload();
  await tab(page, 'Wellness').click();
  await expect(title(page, 'Wellness')).toBeVisible();
});

test('a pinned sidebar stays as long as there is room for it', async ({ open }) => {
  const { page } = await open('web', { settings: { sidebarPersistent: true } });
  const menu = page.getByRole('button', { name: 'Open menu' });
  const sidebar = page.getByRole('complementary');
  await page.setViewportSize({ width: 768, height: 900 });
  await sidebar.getByRole('button', { name: 'Settings' }).click();
  await expect(title(page, 'Settings')).toBeVisible();
  await expect(sidebar).toBeVisible();
  await expect(menu).toBeHidden();
  // The screen has to start where the sidebar ends, at 280 pixels, instead of lying beneath it.
  expect((await page.locator('main').boundingBox())?.x).toBe(280);

  // One pixel less than 768 and the sidebar gives way to the menu button, although the setting is
  // still on.
  await page.setViewportSize({ width: 767, height: 900 });
  await expect(sidebar).toBeHidden();
  await expect(menu).toBeVisible();
});

test('"back" leads to the diary from a screen that was opened by its address', async ({ open }) => {
  const { page } = await open('web');
  // A new tab of the same context shares the storage but has no earlier screen in its history.
  // "Back" therefore has nothing to return to and must choose the diary itself.
  const other = await page.context().newPage();
  await other.goto(`${page.url().split('#')[0]}#/profile`);
  await expect(title(other, 'Profile')).toBeVisible();
  await other.getByRole('button', { name: 'Back' }).click();
  await expect(title(other, 'Diary')).toBeVisible();
});

test('a screen opens at its top, and going back returns to the same place @chromium', async ({
  open,
}) => {
  const { page } = await open('web');
  const main = page.locator('main');
  const top = () => main.evaluate((element) => Math.round(element.scrollTop));
  await expect(title(page, 'Diary')).toBeVisible();
  await lengthen(page);
  await main.evaluate((element) => element.scrollTo(0, 1200));
  // The position is kept in the state of the history entry, and not necessarily at once. Leaving
  // before it is stored would lose the 1200.
  await expect.poll(() => page.evaluate(() => history.state?.scrolled)).toBe(1200);

  await tab(page, 'Foods').click();
  await expect(title(page, 'Foods')).toBeVisible();
  expect(await top()).toBe(0);
  await page.goBack();
  await expect(title(page, 'Diary')).toBeVisible();
  // scrollTop can't exceed what the content allows, so 1200 can be reached only while the screen
  // is long enough. The position must be restored even if the length comes after the title.
  await lengthen(page);
  await expect.poll(top).toBe(1200);
});

test('a long screen is printed to its end @chromium', async ({ open }) => {
  const { page } = await open('web');
  await expect(title(page, 'Diary')).toBeVisible();
  await lengthen(page);
  await page.emulateMedia({ media: 'print' });
  // On the screen the main area scrolls by itself. For print the document has to grow with it, or
  // the paper would end where the window does.
  const length = () => page.evaluate(() => document.documentElement.scrollHeight);
  await expect.poll(length).toBeGreaterThan(3000);
});

test('what a wide window shows in columns is printed without empty pages @chromium', async ({
  open,
}) => {
  const { page } = await open('web', { settings: { goals: sampleGoals } });
  await page.setViewportSize({ width: 1280, height: 800 });
  await page.evaluate(() => (location.hash = '#/goals'));
  const rail = page.getByRole('navigation', { name: 'Navigate' });
  await expect(rail).toBeVisible();
  const margin = { top: '1cm', right: '1cm', bottom: '1cm', left: '1cm' };
  const paper = await page.pdf({ format: 'Letter', margin });
  // latin1 turns each byte into one character, so the PDF can be searched as text. \b leaves out
  // "/Type /Pages", the node that groups the pages, so only real pages count, and there must be
  // one.
  expect(paper.toString('latin1').match(/\/Type \/Page\b/g)).toHaveLength(1);
  await expect(rail).toBeVisible();
});

test('no screen scrolls for nothing on a computer @scrollbars', async ({ open }) => {
  // A long name shows whether the columns wrap their text or become too wide.
  const foodCategories = ['Grandmother’s recipes for the holidays'];
  const settings = { wellnessEnabled: true, garminEnabled: true, foodCategories };
  const { page } = await open('web', { settings });
  await page.setViewportSize({ width: 1440, height: 1000 });
  // Each text is in a part of its screen that comes late.
  for (const [path, text] of [
    ['/', 'Overview'],
    ['/foods', 'Sources'],
    ['/wellness', 'Manage Providers'],
    ['/statistics', 'Overlays'],
    ['/goals', 'Preview'],
    ['/settings', 'Appearance'],
    ['/profile', 'Personal Info'],
    ['/foods/edit/', 'Nutrition'],
    ['/meal-editor/', 'Ingredients'],
    ['/wizard', 'Get Started'],
    ['/forgot-password', 'Reset Password'],
    ['/reset-password', 'New Password'],
    ['/accept-invite', 'Create Account'],
  ] as const) {
    await page.evaluate((hash) => (location.hash = hash), path);
    await expect(page.getByRole('main').getByText(text).first()).toBeVisible();
    // The screen is measured twice, first as it is and then with its scrolling columns reduced to
    // no height. If it was too long only before, the columns alone made it scroll.
    const forNothing = await page.evaluate(() => {
      const isCut = (area: Element) =>
        area.scrollHeight > area.clientHeight || area.scrollWidth > area.clientWidth;
      const main = document.querySelector('main')!;
      // This has to be measured before the loop below, which changes the heights.
      const [isPageCut, isMainCut] = [document.documentElement, main].map(isCut);
      let isColumnWide = false;
      // Columns scroll by themselves, so they must not make their screen longer.
      for (const column of main.querySelectorAll<HTMLElement>('*')) {
        const { position, overflowY } = getComputedStyle(column);
        if (position !== 'sticky' || overflowY !== 'auto') continue;
        // The width is compared before the column is collapsed, and ||= keeps a true result from
        // an earlier column.
        isColumnWide ||= column.scrollWidth > column.clientWidth;
        column.style.maxHeight = '0';
      }
      // isCut(main) runs here for the second time, after the columns are gone. A screen that is
      // too long through its own content is still cut and gives false, which is allowed.
      return { window: isPageCut, screen: isMainCut && !isCut(main), column: isColumnWide };
    });
    // A soft check notes the failure with its path and goes on, so one run reports all the screens
    // concerned.
    expect.soft(forNothing, path).toEqual({ window: false, screen: false, column: false });
  }
});

test('an element that gets the keyboard’s focus isn’t hidden by the header', async ({ open }) => {
  const { page } = await open('web');
  await page.evaluate(() => (location.hash = '#/settings'));
  await expect(title(page, 'Settings')).toBeVisible();
  const rows = page.getByRole('main').getByRole('button');
  // Focus on the last row scrolls to the end. Going back up to the ninth row then brings it in at
  // the upper edge, which is where the header could cover it.
  await rows.last().focus();
  await rows.nth(8).focus();
  const { y } = (await rows.nth(8).boundingBox())!;
  const header = (await page.locator('.page-header').boundingBox())!;
  expect(y).toBeGreaterThanOrEqual(header.height);
});

test('with text of twice the size the date and the total are complete @chromium', async ({
  open,
}) => {
  // The entry is dated today, in local time, because that is the day the diary opens with.
  const date = localDateStr(new Date());
  const oats = { uuid: 'a', meal: 0, name: 'Oats', portion: 100, unit: 'g' };
  const items = [{ ...oats, nutrition: { calories: 1234 } }];
  const { page } = await open('web', { days: [{ date, items }] });
  await page.setViewportSize({ width: 360, height: 740 });
  const browser = await page.context().newCDPSession(page);
  // The usual standard size in Chromium is 16 pixels, so 32 doubles it. This goes through the
  // DevTools protocol, as the page itself can't change the browser's setting.
  await browser.send('Page.setFontSizes', { fontSizes: { standard: 32 } });
  const dock = page.getByRole('button', { name: 'Expand nutrition panel' });
  await expect(dock).toHaveAccessibleDescription(/1,234\s+kcal/);
  const total = dock.getByText('1,234');
  // A ratio of 1 demands that the whole element is in view, so a number that is cut off at the
  // edge fails.
  await expect(total).toBeInViewport({ ratio: 1 });
  await dock.click();
  const choice = page.getByRole('button', { name: 'Toggle consumed/remaining' });
  await expect(choice).toBeInViewport({ ratio: 1 });
  const isCut = (area: Element) => area.scrollWidth > area.clientWidth;
  for (const area of [page.getByRole('main'), page.getByRole('region', { name: 'Breakfast' })])
    expect(await area.evaluate(isCut)).toBe(false);
});

test('pulling down at the top of a list refreshes it once, and nothing else does @chromium', async ({
  open,
}) => {
  const { page } = await open('phone with server');
  let refreshes = 0;
  // A refresh is recognised by the line that the app writes to the console, so the count depends
  // on that wording.
  page.on('console', (line) => {
    if (line.text().includes('pull-to-refresh triggered')) refreshes += 1;
  });
  await expect(title(page, 'Diary')).toBeVisible();
  await lengthen(page);
  const finger = await page.context().newCDPSession(page);

  let top = 300;
  // Each pair is the distance from the starting point at 150 and top, not from the pair before.
  // The finger is lifted with an empty list of points. Waiting for the indicator to go keeps one
  // pull from running into the next.
  async function pull(...way: [right: number, down: number][]) {
    const at = (x: number, y: number) => [{ x: 150 + x, y: top + y }];
    const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', touchPoints = at(0, 0)) =>
      finger.send('Input.dispatchTouchEvent', { type, touchPoints });
    await send('touchStart');
    for (const [right, down] of way) await send('touchMove', at(right, down));
    await send('touchEnd', []);
    await expect(page.locator('.pull-sync-indicator')).toBeHidden();
  }

  // Three pulls that must do nothing: one of 70 pixels is too short, one starts sideways with 15
  // to the right and 5 down, and one begins when the list is a single pixel away from its top.
  await pull([0, 40], [0, 70]);
  await pull([15, 5], [15, 140]);
  await page.locator('main').evaluate((main) => main.scrollTo(0, 1));
  await pull([0, 40], [0, 140]);
  expect(refreshes).toBe(0);
  await page.locator('main').evaluate((main) => main.scrollTo(0, 0));
  // The same movement as before, now from the very top, is the one that counts.
  await pull([0, 40], [0, 140]);
  expect(refreshes).toBe(1);

  await page.getByRole('button', { name: 'Quick calories for Lunch' }).click();
  await expect(page.getByRole('dialog')).toBeVisible();
  // pull reads top when it is called, so this touch starts at a height of 50. The list is still at
  // its top, but the open dialog must keep the pull from refreshing it.
  top = 50;
  await pull([0, 40], [0, 140]);
  expect(refreshes).toBe(1);
});

test('the back button closes the menu, goes back, and leaves at the second press', async ({
  open,
}) => {
  const app = await open('phone alone');
  const { page } = app;
  // With the clock replaced, the pauses between the presses can be skipped instead of waited for.
  await page.clock.install();
  await tab(page, 'Foods').click();
  await page.getByRole('button', { name: 'Open menu' }).click();
  await expect(page.getByRole('dialog')).toBeVisible();
  await app.pressBack();
  await expect(page.getByRole('dialog')).toBeHidden();
  await expect(title(page, 'Foods')).toBeVisible();
  await app.pressBack();
  await expect(title(page, 'Diary')).toBeVisible();

  const closed = page.getByText('The app is closed.');
  await app.pressBack();
  await expect(page.getByText('Tap again to exit')).toBeVisible();
  // After 2.5 seconds the first press has expired, so the next one counts as a first press again
  // and only asks. One second after that a further press is still in time and closes the app.
  await page.clock.runFor(2500);
  await app.pressBack();
  await page.clock.runFor(1000);
  await expect(closed).toBeHidden();
  await app.pressBack();
  await expect(closed).toBeVisible();
});

test('a phone says that it has no connection', async ({ open }) => {
  const app = await open('phone with server');
  const menu = app.page.getByRole('button', { name: 'Open menu' });
  await expect(menu).toBeVisible();
  await app.goOffline();
  await expect(menu).toHaveText(/Offline/);
  await app.goOnline();
  await expect(menu).not.toHaveText(/Offline/);
});

test('a screen that couldn’t be loaded can be tried again, and comes by itself', async ({
  open,
}) => {
  const app = await open('web');
  const { page } = app;
  await expect(title(page, 'Diary')).toBeVisible();
  await app.goOffline();
  await tab(page, 'Statistics').click();
  const retry = page.getByRole('button', { name: 'Retry' });
  // A try without a connection must fail and offer the button again. Once the connection is back
  // nobody presses it, so the screen has to load by itself.
  await retry.click();
  await expect(retry).toBeVisible();
  await app.goOnline();
  await expect(title(page, 'Statistics')).toBeVisible();
});

test('the app opens with the start page that was chosen', async ({ open }) => {
  const { page } = await open('web', { settings: { startPage: '/statistics' } });
  await expect(title(page, 'Statistics')).toBeVisible();
  // The start page applies only when the app is opened without a chosen screen. After a move to
  // the diary, a reload has to stay there.
  await tab(page, 'Diary').click();
  await expect(title(page, 'Diary')).toBeVisible();
  await page.reload();
  await expect(title(page, 'Diary')).toBeVisible();
});

test('after connecting a watch people are on the wellness screen', async ({ open }) => {
  const app = await open('phone alone');
  await expect(title(app.page, 'Diary')).toBeVisible();
  app.openLink('zelvora://wellness?withings=connected');
  await expect(title(app.page, 'Wellness')).toBeVisible();
  await expect(app.page.getByText('Withings connected!')).toBeVisible();
});

test('a chosen dark theme is dark from the first frame, also on a light system', async ({
  open,
}) => {
  const { page } = await open('web', { settings: { appearance: 'dark' } });
  await page.emulateMedia({ colorScheme: 'light' });
  // An init script runs on each load before the scripts of the page, so it sees the first frames.
  // Frames without a body have no colour to read and are left out, and it stops at 20.
  await page.addInitScript(() => {
    const frames: string[] = ((window as { frames_?: string[] }).frames_ = []);
    const look = () => {
      if (document.body) frames.push(getComputedStyle(document.body).backgroundColor);
      if (frames.length < 20) requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
  });
  await page.reload();
  await expect(title(page, 'Diary')).toBeVisible();
  await page.waitForFunction(() => (window as { frames_?: string[] }).frames_?.length === 20);
  const frames = await page.evaluate(() => (window as { frames_?: string[] }).frames_);
  // The set reduces the 20 colours to the different ones. A single light frame would add a second
  // entry.
  expect([...new Set(frames)]).toEqual(['rgb(10, 11, 15)']);
});

test('the navigation is accessible', async ({ open }) => {
  const { page } = await open('web', { settings: { disableAnimations: true } });
  await expect(title(page, 'Diary')).toBeVisible();
  await expectAccessible(page);

  await page.keyboard.press('Shift+Tab');
  await page.getByRole('button', { name: 'Open menu' }).focus();
  await page.keyboard.press('Enter');
  await expect(page.getByRole('dialog')).toBeVisible();
  await expectAccessible(page);
  await page.keyboard.press('Escape');
  // Closing the menu with the keyboard must return the focus to the button that opened it, or it
  // would be lost.
  await expect(page.getByRole('button', { name: 'Open menu' })).toBeFocused();
});

test('on a foldable phone nothing lies on the hinge, or where it has no room', async ({ open }) => {
  const { page } = await open('web', { settings: { aiEnabled: true } });
  // Pretends that the screen is divided into the given parts. The resize event makes the app read
  // them again, as it isn't told about a plain assignment.
  const hold = (...segments: Partial<DOMRectReadOnly>[]) =>
    page.evaluate((parts) => {
      const { viewport } = window;
      viewport!.segments = parts as DOMRectReadOnly[];
      dispatchEvent(new Event('resize'));
    }, segments);
  // The app must find the segments when it starts, so they are set before the reload. An empty
  // list means that there is no fold yet.
  await page.addInitScript(() => (window.viewport = { segments: [] }));
  await page.setViewportSize({ width: 900, height: 800 });
  await page.reload();
  await page.getByRole('button', { name: 'Open AI coach' }).click();
  // The hinge lies between 440 and 460, with a half of 440 pixels on each side. The chat has to
  // begin to the right of it.
  await hold({ x: 0, y: 0, width: 440, height: 800 }, { x: 460, y: 0, width: 440, height: 800 });
  const boxOf = (name: string) => page.getByRole('dialog', { name }).boundingBox();
  expect((await boxOf('AI Coach Chat'))!.x).toBeGreaterThan(460);
  await page.keyboard.press('Escape');

  const isAbove = async (top: number) => {
    await hold({ x: 0, y: 0, width: 900, height: top }, { x: 0, y: top, width: 900, height: 800 });
    const { y, height } = (await boxOf('Water'))!;
    // The dialog must lie wholly below the fold or wholly above it. The function then tells which
    // of the two it is.
    expect(y >= top || y + height <= top).toBe(true);
    return y < top;
  };
  await page.getByRole('button', { name: 'Log Water' }).click();
  // The window is 800 high. A fold at 400 leaves enough room below, so the dialog stays there. A
  // fold at 600 leaves only 200, so it has to move above. The calls run one after the other, as
  // each is awaited.
  expect([await isAbove(400), await isAbove(600)]).toEqual([false, true]);
});
