/*
 * Checks that the app's texts follow the chosen language, fit on a narrow screen, and stay true
 * when the browser translates the page. Most tests open the regional settings and pick a language
 * through `choice`, which finds its list by an option and not by its changing label. `translate`
 * runs inside the page and imitates a browser's translator, which swaps text nodes behind the
 * app's back.
 */
import type { Page } from '@playwright/test';
import { expect, test, ways } from './journey';

const title = (page: Page, name: string) => page.getByRole('heading', { level: 1, name });
/** The row that chooses the language; its name changes with the language. */
const choice = (page: Page) =>
  page.getByRole('combobox').filter({ has: page.getByRole('option', { name: 'Deutsch' }) });

for (const way of ways)
  test(`the whole app changes to the chosen language at once and keeps it (${way})`, async ({
    open,
  }) => {
    const { page } = await open(way);
    await page.evaluate(() => void (location.hash = '/settings/regional'));
    await choice(page).selectOption('Deutsch');
    await expect(title(page, 'Region & Einheiten')).toBeVisible();
    await expect(page.locator('html')).toHaveAttribute('lang', 'de');
    await page.reload();
    await expect(title(page, 'Region & Einheiten')).toBeVisible();

    // The Russian texts can't be loaded, so the page must stay in German and still accept another
    // language afterwards.
    await page.route('**/assets/ru-*', (route) => route.abort());
    await choice(page).selectOption('Русский');
    await expect(title(page, 'Region & Einheiten')).toBeVisible();
    await page.unroute('**/assets/ru-*');
    await choice(page).selectOption('Español');
    await expect(title(page, 'Región y unidades')).toBeVisible();
  });

test('on a narrow phone each tab’s name fits in every language', async ({ open }) => {
  const settings = { wellnessEnabled: true, fitbitEnabled: true };
  const { page } = await open('web', { settings });
  await page.setViewportSize({ width: 360, height: 740 });
  // Its name changes with the language.
  const tabs = page.getByRole('navigation').first().getByRole('button');
  await page.evaluate(() => void (location.hash = '/settings/regional'));
  for (const code of ['en', 'fr', 'de', 'es', 'ru']) {
    await choice(page).selectOption(code);
    await expect(page.locator('html')).toHaveAttribute('lang', code);
    // Also makes sure that there are tabs to measure, since an empty list would pass the check
    // below.
    await expect(tabs).toHaveCount(6);
    // A tab whose content is wider than its box is cut off. Six tabs in 360 pixels have 60 each on
    // average. The labels are returned so that a failure names the tabs.
    const cut = await tabs.evaluateAll((all) =>
      all
        .filter((tab) => tab.scrollWidth > tab.clientWidth)
        .map((tab) => tab.getAttribute('aria-label')),
    );
    expect(cut).toEqual([]);
  }
});

test.describe('somebody with a German browser', () => {
  // On an unused server the first page asks for an account, so no stored setting can have chosen
  // the language.
  test.use({ locale: 'de-DE', isNew: true });

  test('starts in German, and stays in it', async ({ open }) => {
    const { page } = await open('web');
    await expect(page.getByRole('heading', { name: 'Erstelle dein Konto' })).toBeVisible();
  });
});

/**
 * Does what a browser does that translates the page: it puts an element in the place of each text,
 * also of those that come later.
 */
function translate() {
  function replace(text: Text) {
    // The observer also reports the elements that this function inserts. Without this check their
    // text would be wrapped again and again without end.
    const isOver = text.parentElement?.closest('font, [translate="no"]');
    if (isOver || !text.data.trim()) return;
    const translation = document.createElement('font');
    translation.textContent = `«${text.data}»`;
    // The old text node leaves the page, so code that kept hold of it would change something
    // nobody sees.
    text.replaceWith(translation);
  }
  function look(place: Node) {
    // A walker never returns the node it starts from, so a text that was added by itself is
    // handled here.
    if (place instanceof Text) return replace(place);
    const walk = document.createTreeWalker(place, NodeFilter.SHOW_TEXT);
    const texts: Text[] = [];
    while (walk.nextNode()) texts.push(walk.currentNode as Text);
    // The texts are collected first, because replacing the walker's current node would take it out
    // of the tree and end the walk.
    texts.forEach(replace);
  }
  new MutationObserver((changes) => {
    for (const { addedNodes } of changes) addedNodes.forEach(look);
  }).observe(document.body, { childList: true, subtree: true });
  look(document.body);
}

test('a page that the browser translates goes on showing what is true', async ({ open }) => {
  const { page } = await open('web');
  await expect(page.getByText('Today', { exact: true })).toBeVisible();
  // Playwright sends the function's source to the page, so `translate` can't use anything from
  // outside its own body.
  await page.evaluate(translate);
  await expect(page.getByText('«Today»')).toBeVisible();
  await page.getByRole('button', { name: 'Previous Day' }).click();
  await expect(page.getByText('«Yesterday»')).toBeVisible();
  // Without `exact` this also matches «Today», so a translation left behind beside the new text
  // would fail the test.
  await expect(page.getByText('Today')).toBeHidden();

  const note = page.getByRole('textbox', { name: 'Day Notes' });
  await page.getByRole('button', { name: 'Day Notes' }).click();
  await note.fill('Slept');
  await expect(page.getByText('«5 characters»')).toBeVisible();
  await note.fill('');
  await expect(page.getByText('5 characters')).toBeHidden();
  // A translated icon would contain such an element, since `replace` spares only blank text and
  // places marked as not to be translated.
  await expect(page.locator('.icon font')).toHaveCount(0);
});
