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
    await expect(tabs).toHaveCount(6);
    const cut = await tabs.evaluateAll((all) =>
      all
        .filter((tab) => tab.scrollWidth > tab.clientWidth)
        .map((tab) => tab.getAttribute('aria-label')),
    );
    expect(cut).toEqual([]);
  }
});

test.describe('somebody with a German browser', () => {
  test.use({ locale: 'de-DE', isNew: true });

  test('starts in German, and stays in it', async ({ open }) => {
    const { page } = await open('web');
    await expect(page.getByRole('heading', { name: 'Erstelle dein Konto' })).toBeVisible();
  });
});
