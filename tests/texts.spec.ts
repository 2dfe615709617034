import type { Page } from '@playwright/test';
import { localDateStr } from '@/domain/dates';
import { expect, test, type Open } from './journey';
import { madeUpLanguage, speakMadeUpLanguage, strangeWords } from './made-up-language';

const today = localDateStr(new Date());
// People's own texts are in Cyrillic here, because the search for strange words ignores those
// letters.
const oats = { name: 'Каша', portion: 100, unit: 'g', nutrition: { calories: 370, proteins: 13 } };
const days = [
  { date: today, items: [{ ...oats, uuid: 'oats', meal: 0, quantity: 1 }], notes: 'День' },
];

/** Screens whose buttons open sheets, menus and questions. */
const FULL_OF_SHEETS = ['/', '/foods', '/statistics', '/goals', '/foods/edit/', '/meal-editor/'];
const SCREENS = ['/wellness', '/settings', '/wizard', '/profile', '/forgot-password'].concat([
  '/meal-editor/?recipe=1',
  '/reset-password?token=x',
  '/accept-invite?token=x',
]);

/** Names, international units, addresses, and the patterns of a date. */
const NAMES = [
  'Zelvora',
  'Kivo',
  'Open Food Facts',
  'OFF',
  'Anthropic Claude',
  'OpenAI',
  'Google Gemini',
  'ZXing',
  'Quagga2',
  'Html5-QRCode',
  'Morvane',
  'Weblate',
  'PWA',
  'MET',
  'OMAD',
  'Ko-fi',
  'GitHub Sponsors',
  'English',
  'Deutsch',
  'Español',
  'Français',
  'kcal',
  'kJ',
  'kg',
  'mg',
  'mcg',
  'ml',
  'km',
  'cm',
];
const ALLOWED = new RegExp(
  String.raw`\b(https?://\S*|console\.\S*|api/v1/|docs/\S*|${NAMES.join('|')}|[DMY]+([-/ ][DMY]+){2})(?!\w)`,
  'g',
);

const SETTINGS = {
  aiEnabled: true,
  aiApiKey: 'x',
  wellnessEnabled: true,
  workoutsEnabled: true,
  fitbitEnabled: true,
  withingsEnabled: true,
};

async function show(page: Page, path: string) {
  await page.evaluate((path) => (location.hash = `#${path}`), path);
  await page.waitForLoadState('networkidle');
}

/**
 * Opens the app in the made-up language. Returns a function that looks at a place, and one that
 * ends the search.
 */
async function search(open: Open) {
  const opening = { settings: { ...SETTINGS, ...madeUpLanguage }, foods: [oats], days };
  const { page } = await open('web', opening);
  await speakMadeUpLanguage(page.context());
  await page.reload();
  const found = new Map<string, string>();
  async function look(place: string) {
    for (const words of await strangeWords(page, ALLOWED))
      if (!found.has(words)) found.set(words, place);
  }
  return { page, look, end: () => expect(Object.fromEntries(found)).toEqual({}) };
}

test('every word on every screen is in the catalogs of texts', async ({ open }) => {
  const { page, look, end } = await search(open);
  for (const path of SCREENS) {
    await show(page, path);
    await look(path);
  }
  await show(page, '/settings');
  const sections = page.getByRole('navigation').last().getByRole('button');
  for (let place = 0, all = await sections.count(); place < all; place++) {
    await show(page, '/settings');
    await sections.nth(place).click();
    await page.waitForLoadState('networkidle');
    await look(new URL(page.url()).hash);
  }
  end();
});

for (const path of FULL_OF_SHEETS)
  test(`every word behind the buttons of ${path} is in the catalogs, too`, async ({
    open,
    server,
  }) => {
    test.setTimeout(300_000);
    const { page, look, end } = await search(open);
    await show(page, path);
    const buttons = page.locator('main button:visible');
    const all = await buttons.allTextContents();
    // Most buttons of the statistics only choose what is shown. The page needn't be opened anew after them,
    // which takes longest.
    const isNextThere = async (place: number) =>
      path === '/statistics' &&
      !(await page.getByRole('dialog').count()) &&
      (await buttons.allTextContents())[place] === all[place];
    for (let place = 0; place < all.length; place++) {
      if (!(await isNextThere(place))) {
        // This closes whatever the last button has opened.
        await page.goto('about:blank');
        await page.goto(`${server.url}/#${path}`);
        // The buttons of a header may come later than the others, and would move those behind them.
        await buttons
          .nth(all.length - 1)
          .waitFor({ timeout: 2000 })
          .catch(() => {});
      }
      await buttons
        .nth(place)
        .click({ timeout: 2000 })
        .catch(() => {});
      await page.waitForTimeout(200);
      await look(`button ${place + 1}`);
    }
    end();
  });
