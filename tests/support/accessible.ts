import { AxeBuilder } from '@axe-core/playwright';
import { expect, type Page } from '@playwright/test';

/** All other rules find the same in each theme. */
const ABOUT_COLOURS = ['color-contrast', 'link-in-text-block'];

/** Expects that everybody can use a page, or a part of it, in both themes. */
export async function expectAccessible(page: Page, part = 'html'): Promise<void> {
  async function faults(rules?: string[]) {
    const axe = new AxeBuilder({ page }).setLegacyMode().include(part);
    const { violations } = await (rules ? axe.withRules(rules) : axe).analyze();
    return violations.map(({ id, nodes }) => [id, ...nodes.map(({ html }) => html)]);
  }
  const turn = () =>
    page.evaluate(() => {
      const { dataset } = document.documentElement;
      return (dataset.theme = dataset.theme === 'dark' ? 'light' : 'dark');
    });
  expect(await faults()).toEqual([]);
  const theme = await turn();
  expect(await faults(ABOUT_COLOURS), `in the ${theme} theme`).toEqual([]);
  await turn();
}
