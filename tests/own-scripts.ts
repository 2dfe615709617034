import { expect, test as base, type BrowserContext } from '@playwright/test';

interface Fixtures {
  /**
   * What the page tried although its policy forbids it. A test fails if something is left here at its end,
   * even if nobody would see a difference.
   */
  refused: string[];
}

export const test = base.extend<Fixtures>({
  refused: [
    async ({ browser }, use) => {
      const refused: string[] = [];
      const listen = (context: BrowserContext) =>
        context.on('console', (message) => {
          if (/Content.Security.Policy/i.test(message.text())) refused.push(message.text());
        });
      browser.on('context', listen);
      await use(refused);
      browser.off('context', listen);
      expect(refused).toEqual([]);
    },
    { auto: true },
  ],
});
