import type { Page } from '@playwright/test';
import { localDateStr } from '@/domain/dates';
import type { Food } from '@/domain/records';
import { sample } from '../tools/sample';
import { expect, test } from './journey';
import { connect, wear } from './support/wear';

/**
 * TypeScript's DOM typings don't describe layout-shift entries, hence this type with the fields
 * read below. A source may come without a node, for instance when the element has left the
 * document since.
 */
interface Shift extends PerformanceEntry {
  value: number;
  sources: { node?: Element }[];
}
/** Returns what has moved since the page was opened, and how far. */
const shifts = (page: Page) =>
  page.evaluate(async () => {
    const all: Shift[] = [];
    const watch = (list: PerformanceObserverEntryList) =>
      void all.push(...(list.getEntries() as Shift[]));
    // `buffered` also delivers the shifts recorded before the observer existed. That is why the
    // function can be called at the end of a test and still cover the time since the page was
    // loaded.
    new PerformanceObserver(watch).observe({ type: 'layout-shift', buffered: true });
    // The observer's callback runs later, even for buffered entries. Without this pause the list
    // would be returned empty.
    await new Promise((resolve) => setTimeout(resolve, 200));
    // Elements can't leave the page as such, so their class names go along, to tell in a failure
    // message what has moved.
    return all.map(({ value, sources }) => ({
      value,
      moved: sources.map(({ node }) => node?.className),
    }));
  });

const settings = {
  wellnessEnabled: true,
  workoutsEnabled: true,
  fastingEnabled: true,
  fitbitEnabled: true,
  garminEnabled: true,
  withingsEnabled: true,
  calorieGoalMode: 'adaptive',
};

// Three routes at two widths make six tests. The second string of a pair is a text whose
// appearance shows that the route has rendered its content.
for (const [route, last] of [
  ['/statistics', 'Fasting'],
  ['/wellness', 'Steps'],
  ['/goals', 'Adaptive'],
] as const)
  for (const width of [390, 1440])
    test(`nothing on ${route} jumps when its numbers arrive (${width} px)`, async ({
      open,
      server,
    }) => {
      await wear(server.anybody);
      for (const source of ['fitbit', 'withings'] as const)
        await connect(server, server.anybody, source);
      const { page } = await open('web', { ...sample(localDateStr(new Date())), settings });
      await page.setViewportSize({ width, height: 844 });
      // Set after `open`, so that opening isn't slowed down. The reload below then has to lay out
      // the page before the answers of the API arrive, which is the moment when things could jump.
      server.faults.delay('GET /api/*', 500);
      await page.goto(`${server.url}/#${route}`);
      // A `goto` that changes just the hash of the current URL doesn't load the document again.
      // The reload does, and it also starts a new record of layout shifts.
      await page.reload();
      await expect(page.getByText(last).first()).toBeVisible();
      // The awaited text can appear before the last delayed answer. Shifts caused by late answers
      // have to happen before they are counted.
      await page.waitForTimeout(2500);
      const moves = await shifts(page);
      // Every recorded shift counts, however small: two of 0.06 add up to 0.12 and fail. The limit
      // of 0.1 is the one that Web Vitals calls good for layout shift.
      const sum = moves.reduce((sum, { value }) => sum + value, 0);
      expect(sum, JSON.stringify(moves)).toBeLessThan(0.1);
    });

test('on a phone held sideways the bars make room while scrolling, and come back @chromium', async ({
  open,
}) => {
  const { page } = await open('web', sample(localDateStr(new Date())));
  await page.setViewportSize({ width: 844, height: 390 });
  const bars = [
    page.getByRole('button', { name: 'Open menu' }),
    page.getByRole('navigation', { name: 'Main navigation' }),
  ];
  // The callback runs in the page and can't see the variables of the test, so `top` is handed over
  // as an argument. An instant scroll is finished when the call returns, whereas a smooth one
  // would still be under way.
  const scroll = (top: number) =>
    page.locator('main').evaluate((main, top) => main.scrollTo({ top, behavior: 'instant' }), top);
  // Before the entries are there, `main` may be too short to scroll by 200 pixels.
  await expect(page.getByText('Porridge oats')).toBeVisible();
  for (const bar of bars) await expect(bar).toBeInViewport();
  await scroll(200);
  for (const bar of bars) await expect(bar).not.toBeInViewport();
  await scroll(0);
  for (const bar of bars) await expect(bar).toBeInViewport();
});

test('on a phone held sideways the keyboard leaves the field visible', async ({ open }) => {
  const { page } = await open('web', sample(localDateStr(new Date())));
  await page.setViewportSize({ width: 844, height: 390 });
  await page.getByRole('button', { name: 'Porridge oats' }).first().click();
  const servings = page.getByLabel('Number of Servings');
  await expect(servings).toBeFocused();
  // Playwright brings up no on-screen keyboard, so its effect is imitated: the visual viewport
  // claims a height of 180 of the window's 390 pixels. The event has to follow, since redefining
  // the property notifies nobody.
  await page.evaluate(() => {
    Object.defineProperty(visualViewport, 'height', { value: 180 });
    visualViewport!.dispatchEvent(new Event('resize'));
  });
  const isVisible = () =>
    servings.evaluate((field) => {
      const { x, top, bottom } = field.getBoundingClientRect();
      // `elementFromPoint` returns the topmost element, so a bar lying over the field gives
      // something other than the field.
      const isHit = (y: number) => document.elementFromPoint(x + 20, y) === field;
      // The field has to end above the pretended keyboard, and be uncovered 2 pixels inside both
      // its upper and lower edge. Looking at the middle alone would miss a bar that overlaps one
      // edge.
      return bottom < 180 && isHit(top + 2) && isHit(bottom - 2);
    });
  await expect.poll(isVisible).toBe(true);
});

for (const [width, height] of [
  [390, 500],
  [844, 390],
] as const)
  test(`neither bars nor Kivo’s face hide what has the focus (${width} px)`, async ({ open }) => {
    const settings = { aiEnabled: true };
    const { page } = await open('web', { ...sample(localDateStr(new Date())), settings });
    await page.setViewportSize({ width, height });
    await page.evaluate(() => (location.hash = '#/settings/nutrients'));
    // Gives the Tab presses below a known starting point in the list.
    await page.getByRole('button', { name: 'Move Fat' }).focus();
    // The face has to be on the screen before the measuring starts, or the test could pass without
    // anything that might hide the focus.
    await expect(page.getByRole('button', { name: 'Open AI coach' })).toBeVisible();
    for (let stop = 0; stop < 14; stop++) {
      await page.keyboard.press('Tab');
      const isSeen = () =>
        page.evaluate(() => {
          const focused = document.activeElement!;
          const { x, y, width, height } = focused.getBoundingClientRect();
          // Outside the viewport this gives null, and `contains(null)` is false, so a focused
          // element whose centre was scrolled out of sight fails just like a covered one.
          const hit = document.elementFromPoint(x + width / 2, y + height / 2);
          // `contains` also accepts a hit on a child, such as an icon within a button. Otherwise
          // the element's HTML is returned instead of false, so that the failed poll names the
          // stop in question.
          return focused.contains(hit) || focused.outerHTML;
        });
      await expect.poll(isSeen).toBe(true);
    }
  });

test('in a low window Kivo’s face and the nutrition panel have room for both', async ({ open }) => {
  const settings = { aiEnabled: true };
  const { page } = await open('web', { ...sample(localDateStr(new Date())), settings });
  await page.getByRole('button', { name: 'Expand nutrition panel' }).click();
  // A phone held sideways, and a computer at a zoom of 400 %.
  for (const [width, height] of [
    [844, 390],
    [320, 256],
  ] as const) {
    // 320 × 256 is what remains of a window of 1280 × 1024 when everything is four times as large.
    await page.setViewportSize({ width, height });
    await expect(page.getByRole('button', { name: 'Open AI coach' })).toBeInViewport({ ratio: 1 });
    // The click is a check too: Playwright waits until the text would really receive it, and fails
    // if something else keeps lying on top.
    await page.getByText('Consumed', { exact: true }).click();
    // True if the document is taller than the window, which means that the layout didn't fit and
    // the page itself would have to scroll.
    const isCut = () => document.documentElement.scrollHeight > innerHeight;
    expect(await page.evaluate(isCut)).toBe(false);
  }
});

test('with text of twice the size nothing in editors and sheets is cut off @chromium', async ({
  open,
  server,
}) => {
  const { foods = [], days } = sample(localDateStr(new Date()));
  const items = foods.slice(0, 2).map((food) => ({ ...food, quantity: 1 }));
  const soup = await server.anybody.post('/meals', {
    name: 'Soup',
    items,
    is_recipe: true,
    nutrition: {},
  });
  const { page } = await open('web', { foods, days });
  // The server assigns the ids, so the food is read back to get the one needed for the editor's
  // address.
  const [oats] = (await server.anybody.get('/foods')) as Food[];
  const browser = await page.context().newCDPSession(page);
  // Browsers start from a standard size of 16 pixels, so 32 doubles the text that follows the
  // person's font setting while the window keeps its width.
  await browser.send('Page.setFontSizes', { fontSizes: { standard: 32 } });
  // Lists controls and headings whose right edge lies beyond the window, in the screen or in a
  // dialog. The result is a list of shortened HTML rather than a yes or no, so that comparing it
  // with an empty one shows the culprits.
  const beyond = () =>
    page
      .locator(':is(main, [role="dialog"]) :is(button, input, textarea, h1, h2)')
      .filter({ visible: true })
      .evaluateAll((all) =>
        all
          .filter((one) => one.getBoundingClientRect().right > innerWidth)
          .map((one) => one.outerHTML.slice(0, 120)),
      );

  await page.evaluate((id) => (location.hash = `#/foods/edit/${id}`), oats!.id);
  // `beyond` doesn't retry. Waiting for the loaded name makes sure that it measures the filled
  // editor and not the previous screen.
  await expect(page.getByLabel('Name *')).toHaveValue(oats!.name);
  expect(await beyond()).toEqual([]);
  await page.evaluate((id) => (location.hash = `#/meal-editor/${id}`), soup.id);
  await expect(page.getByLabel('Name *')).toHaveValue('Soup');
  expect(await beyond()).toEqual([]);

  await page.evaluate(() => (location.hash = '#/foods?pick=1&meal=0'));
  for (const name of ['Almonds', 'Apple'])
    await page.getByRole('button', { name: `Select ${name}` }).click();
  await page.getByRole('button', { name: 'Add Selected to Diary' }).click();
  const sheet = page.getByRole('dialog');
  await expect(sheet.getByRole('button', { name: 'Add 2 Items' })).toBeInViewport({ ratio: 1 });
  expect(await beyond()).toEqual([]);
});

test('with text of twice the size long German labels stay clear of the fields @chromium', async ({
  open,
}) => {
  const { page } = await open('web', { settings: { language: 'de' } });
  const browser = await page.context().newCDPSession(page);
  await browser.send('Page.setFontSizes', { fontSizes: { standard: 32 } });
  await page.evaluate(() => (location.hash = '#/foods/edit/'));
  await expect(page.getByLabel('Portionsgröße')).toBeVisible();
  // A label whose content is wider than its own box reaches into what stands beside it. The texts
  // of such labels are collected for the failure message.
  const cut = await page
    .locator('main label')
    .evaluateAll((labels) =>
      labels
        .filter((label) => label.scrollWidth > label.clientWidth)
        .map((label) => label.textContent),
    );
  expect(cut).toEqual([]);
});

test('a long German word that has to break gets its hyphen', async ({ open }) => {
  const name = 'Hähnchenbrustfilet';
  const foods = [{ name, portion: 100, unit: 'g', nutrition: { calories: 110 } }];
  const { page } = await open('web', { foods, settings: { language: 'de' } });
  await page.evaluate(() => (location.hash = '#/foods'));
  const food = page.getByRole('button', { name }).first();
  await expect(food).toBeVisible();
  // U+00AD is the soft hyphen, invisible until a line breaks at it. The food was stored without
  // any, so they have to be added on the way to the screen.
  expect(await food.textContent()).toContain('Hähn\u00ADchen\u00ADbrust');
});

test('with text of twice the size widgets and goals aren’t cut off @chromium', async ({ open }) => {
  const { page } = await open('web', {
    ...sample(localDateStr(new Date())),
    settings: { language: 'de' },
  });
  const browser = await page.context().newCDPSession(page);
  await browser.send('Page.setFontSizes', { fontSizes: { standard: 32 } });
  // Runs in the page on `main`, which is listed separately because `querySelectorAll` returns
  // descendants only.
  const cut = (area: Element) =>
    [area, ...area.querySelectorAll('.rail, .card')]
      .filter((one) => one.scrollWidth > one.clientWidth)
      .map((one) => one.className);
  // The text of each row belongs to the screen that is to be measured, and is awaited after the
  // change of the hash.
  for (const [width, path, text] of [
    [820, '/', 'Übersicht'],
    [820, '/goals', 'Vorschau'],
    [360, '/goals', 'Ausgewogen'],
  ] as const) {
    await page.setViewportSize({ width, height: 900 });
    await page.evaluate((hash) => (location.hash = hash), path);
    await expect(page.getByRole('main').getByText(text)).toBeVisible();
    expect(await page.getByRole('main').evaluate(cut), path).toEqual([]);
  }
});

test('at a zoom of 400 % a long notice leaves room for the screen', async ({ open }) => {
  const { page } = await open('web');
  await page.setViewportSize({ width: 320, height: 256 });
  // With the mark gone, the reload starts the app as if the notice had never been seen.
  await page.evaluate(() => localStorage.removeItem('hv_updates_off_notice_seen'));
  await page.reload();
  await expect(page.getByRole('heading', { name: 'Diary' })).toBeVisible();
  const notice = page.getByText('Update Checks Are Off');
  // It comes with the next screen after the news.
  await expect(async () => {
    // `toPass` repeats the whole block, so the screens keep changing until the notice comes up.
    // The short timeout below ends a vain round early.
    for (const path of ['/foods', '/goals']) {
      await page.evaluate((hash) => (location.hash = hash), path);
      await expect(page.getByRole('heading', { level: 1 })).toHaveText(/Foods|Goals/);
    }
    await expect(notice).toBeVisible({ timeout: 500 });
  }).toPass();
  // 128 pixels are half of the window's height of 256.
  expect((await page.getByRole('main').boundingBox())!.height).toBeGreaterThan(128);
});

test('a chip that gets the keyboard’s focus is seen as a whole', async ({ open }) => {
  const { page } = await open('web', sample(localDateStr(new Date())));
  await page.evaluate(() => (location.hash = '#/statistics'));
  await page.getByRole('button', { name: 'Calories', exact: true }).focus();
  for (let stop = 0; stop < 6; stop++) {
    await page.keyboard.press('Tab');
    // The locator matches a focused chip only. The expectation therefore also fails if one of the
    // six Tabs leaves the row of chips.
    await expect(page.locator('.chip:focus')).toBeInViewport({ ratio: 1 });
  }
});

test('the keyboard continues where the person is @chromium', async ({ open }) => {
  const { page } = await open('web', sample(localDateStr(new Date())));
  await page.setViewportSize({ width: 1440, height: 900 });
  // A string matches any part of a name, regardless of case. Patterns with `^` and `$` are used
  // where that would be too broad.
  const button = (name: string | RegExp) => page.getByRole('button', { name });
  const search = page.getByRole('searchbox');
  // These keys go to whatever has the focus, unlike `press` on a locator, which focuses its target
  // first. This makes them suitable for checking where the focus really is.
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };

  // After an entry is deleted, the next one gets the focus.
  await button('Actions for Blueberries').press('Enter');
  await button('Delete').press('Enter');
  await button(/^Remove$/).press('Enter');
  await expect(button(/^Greek yoghurt/)).toBeFocused();

  // The second tap of a double tap hits the scan button of the next screen, and must do nothing there.
  await page.setViewportSize({ width: 390, height: 844 });
  await button('Add food to Breakfast').dblclick();
  await expect(search).toBeFocused();
  await page.setViewportSize({ width: 1440, height: 900 });

  await page.evaluate(() => (location.hash = '#/meal-editor'));
  await button(/^Add$/).press('Enter');
  await expect(search).toBeFocused();
  await press('Escape');

  await page.evaluate(() => (location.hash = '#/settings'));
  await search.pressSequentially('thumbnails');
  await press('Enter', 'Enter');
  const found = page.locator('.deep-link-highlight');
  await expect(found).toBeFocused();
  await press('Tab');
  await expect(found.getByRole('switch')).toBeFocused();
  // `main` is what scrolls in this layout. Focusing a setting far down must not push the document
  // itself upwards.
  expect(await page.evaluate(() => document.documentElement.scrollTop)).toBe(0);
  await page.getByRole('main').getByRole('button', { name: 'Water', exact: true }).press('Enter');
  await expect(page.getByLabel('Display Unit')).toBeVisible();
  // The opened section has to be the place from which Tab continues, so that its first field is
  // the next stop.
  await press('Tab');
  await expect(page.getByLabel('Display Unit')).toBeFocused();
});

test('a mouse wheel over a column that fits the window scrolls the page', async ({ open }) => {
  const { page } = await open('web', sample(localDateStr(new Date())));
  await page.setViewportSize({ width: 1440, height: 700 });
  await page.evaluate(() => (location.hash = '#/statistics'));
  // Wheel events go to what lies under the pointer, so it is first put over the column.
  await page.getByText('Overlays', { exact: true }).hover();
  await page.mouse.wheel(0, 200);
  // `wheel` doesn't wait for the scrolling to happen, hence a function to poll.
  const scrolled = () => page.getByRole('main').evaluate(({ scrollTop }) => scrollTop);
  await expect.poll(scrolled).toBeGreaterThan(0);
});
