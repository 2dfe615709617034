/*
 * Opens the app in each of the `ways` and searches the scripts it has loaded for SQL that creates
 * tables: `web` must have none, the others must have some.
 */
import { expect, test, ways } from './journey';

for (const way of ways)
  test(`browsers never load the code of the phone’s database (${way})`, async ({ open }) => {
    const { page } = await open(way);
    await expect(page.getByRole('heading', { name: 'Diary' })).toBeVisible();
    await page.waitForLoadState('networkidle');
    const holdsTables = await page.evaluate(async () => {
      // Resource timing lists addresses without contents, so the scripts are fetched again.
      // Comparing the `pathname` ignores a query string.
      const scripts = performance
        .getEntriesByType('resource')
        .filter(({ name }) => new URL(name).pathname.endsWith('.js'))
        .map(async ({ name }) => (await fetch(name)).text());
      return (await Promise.all(scripts)).some((code) => code.includes('CREATE TABLE'));
    });
    expect(holdsTables).toBe(way !== 'web');
  });
