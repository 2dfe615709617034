import { chromium, type Page } from '@playwright/test';
import { localDateStr } from '@/domain/dates';
import { TestServer } from '../tests/server';
import { connect, wear } from '../tests/support/wear';
import { buildApart } from './build.mjs';
import { findChromium } from './browsers.mjs';
import { sample, sampleGoals } from './sample';

export type Theme = 'dark' | 'light';

export interface Shot {
  route: string;
  width: number;
  height: number;
  theme: Theme;
  /** The names of the buttons that are tapped before the picture. */
  clicks?: string[];
  /** How many pixels of the picture one pixel of the page gets. */
  scale?: number;
}

/** Takes pictures until two in a row are the same, because then nothing loads or moves any more. */
async function whenStill(page: Page): Promise<Buffer> {
  await page.locator('main *').first().waitFor({ state: 'attached' });
  let last: Buffer = Buffer.alloc(0);
  for (let tries = 0; tries < 20; tries++) {
    await page.waitForTimeout(250);
    await page.evaluate(() => document.fonts.ready.then(() => {}));
    const next = await page.screenshot();
    if (next.equals(last)) break;
    last = next;
  }
  return last;
}

/**
 * Reports icons that show as letters. No icon has their name, or the build found the name in no
 * source.
 */
async function reportMissingIcons(page: Page) {
  const wide = await page
    .locator('.icon')
    .evaluateAll((icons) =>
      icons
        .filter((icon) => icon.scrollWidth > icon.clientWidth + 2)
        .map((icon) => icon.textContent),
    );
  for (const name of new Set(wide)) console.error(`There is no icon "${name}".`);
}

async function tap(page: Page, name: string) {
  const named = (role: 'button' | 'link' | 'tab') => page.getByRole(role, { name });
  const target = named('button').or(named('link')).or(named('tab'));
  await target
    .or(page.getByText(name, { exact: true }))
    .first()
    .click({ timeout: 10_000 });
}

const WEARS = {
  wellnessEnabled: true,
  workoutsEnabled: true,
  fitbitEnabled: true,
  garminEnabled: true,
  withingsEnabled: true,
};

/**
 * Opens an app to take pictures of: the one at `url`, or a new one with a month of somebody's
 * diary. With `wears` the person has a watch and a scale.
 */
export async function openStudio(
  url?: string,
  settings: Record<string, unknown> = {},
  wears = false,
) {
  let server: TestServer | undefined;
  if (!url) {
    process.env.DIST_DIR ??= buildApart();
    server = await TestServer.start();
    await server.fill(sample(localDateStr(new Date())));
    if (wears) {
      await wear(server.anybody);
      for (const source of ['fitbit', 'withings'] as const)
        await connect(server, server.anybody, source);
    }
  }
  const address = (url ?? server!.url).replace(/\/$/, '');
  const storedSettings = Object.entries({
    goals: sampleGoals,
    ...(wears && WEARS),
    ...settings,
  });
  const browser = await chromium.launch({ executablePath: findChromium() || undefined });

  return {
    async shoot({ route, theme, clicks = [], scale = 1, ...viewport }: Shot): Promise<Buffer> {
      const context = await browser.newContext({
        viewport,
        hasTouch: viewport.width < 1000,
        deviceScaleFactor: scale,
        colorScheme: theme,
        reducedMotion: 'reduce',
      });
      const page = await context.newPage();
      page.on('pageerror', (error) => console.error(`${route} (${viewport.width}):`, error));
      await page.addInitScript((all) => {
        for (const [key, value] of all) localStorage.setItem(`hv_${key}`, JSON.stringify(value));
      }, storedSettings);
      await page.goto(`${address}/#${route}`);
      for (const name of clicks) await tap(page, name);
      const picture = await whenStill(page);
      await reportMissingIcons(page);
      await context.close();
      return picture;
    },
    async close() {
      await browser.close();
      await server?.close();
    },
  };
}
