/*
 * Measures the app's search in a real browser. Vite bundles the page script in memory, Chromium
 * loads it into an empty tab with a slowed processor, and `typeIn` runs there on the same foods
 * and texts for the search and the plain pass. The medians of its rounds become the figure.
 */
import { fileURLToPath } from 'node:url';
import { chromium } from '@playwright/test';
import { build, type Rolldown } from 'vite';
import { median, type Figure } from './figure';
import { foods } from './ten-years';
import type * as typingPage from './typing/page';

/** What people type: a word with a wrong letter, words in another order, a brand. */
const SEARCHES = ['yoghurt', 'chiken brest', 'milk oat', 'fjord chese', 'soup no. 12'];
const ROUNDS = 15;

const path = (file: string) => fileURLToPath(new URL(file, import.meta.url));

/**
 * Exists only inside the tab, where the bundle defines it as a global under the `name` given to
 * Vite.
 */
declare const page: typeof typingPage;
async function pageScript(): Promise<string> {
  const [bundle] = (await build({
    configFile: false,
    logLevel: 'silent',
    resolve: { alias: { '@': path('../src') } },
    build: {
      write: false,
      lib: { entry: path('typing/page.ts'), formats: ['iife'], name: 'page' },
    },
  })) as Rolldown.RolldownOutput[];
  return bundle!.output[0].code;
}

export const typing: Figure = {
  what: 'One letter typed in the search of 20,000 foods, on a slow phone',
  beside: 'one plain pass of `includes` over their names',
  unit: 'ms',
  atMost: 3,
  async measure() {
    // An empty `CHROMIUM` counts as unset, so Playwright then starts its own browser.
    const browser = await chromium.launch({ executablePath: process.env.CHROMIUM || undefined });
    try {
      const tab = await browser.newPage();
      await tab.addScriptTag({ content: await pageScript() });
      const session = await tab.context().newCDPSession(tab);
      await session.send('Emulation.setCPUThrottlingRate', { rate: 4 });
      const items = foods().map(({ name, brand }) => ({ name, brand }));
      // Every beginning of a search stands for one typed letter: "yoghurt" gives "y", "yo" and so
      // on, 7 texts.
      const texts = SEARCHES.flatMap((text) => [...text].map((_, end) => text.slice(0, end + 1)));
      // The first round is dropped as a warm-up, which leaves 14 of 15.
      const [, ...rounds] = await tab.evaluate(
        ([items, texts, rounds]) => page.typeIn(items, texts, rounds),
        [items, texts, ROUNDS] as const,
      );
      return {
        value: median(rounds.map(({ value }) => value)),
        baseline: median(rounds.map(({ baseline }) => baseline)),
      };
    } finally {
      await browser.close();
    }
  },
};
