import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test as base, type Page } from '@playwright/test';
import { listen, type Listening } from '../dev/listen';
import { builtPage } from '../dev/page';
import { createApp } from '../dev/server/app';
import { openDatabase } from '../dev/server/database';

export { expect } from '@playwright/test';

/** The three ways the same page runs. */
export type Way = 'web' | 'phone with server' | 'phone alone';

interface Opening {
  /** Settings by key, there before the page's first script. */
  settings?: Record<string, unknown>;
}

interface Fixtures {
  server: Listening;
  /** Opens the app the way a person has it. */
  open: (way: Way, opening?: Opening) => Promise<Page>;
}

export const test = base.extend<Fixtures>({
  // eslint-disable-next-line no-empty-pattern
  server: async ({}, use) => {
    const folder = await mkdtemp(join(tmpdir(), 'zelvora-'));
    const database = openDatabase(folder);
    const server = await listen(createApp({ database, folder, dist: builtPage() }), 0, '127.0.0.1');
    await use(server);
    await server.close();
    database.close();
    await rm(folder, { recursive: true });
  },
  open: async ({ server, page }, use) => {
    await use(async (way, { settings = {} } = {}) => {
      if (way !== 'web') throw new Error(`Not there yet: ${way}`);
      await page.addInitScript((kept) => {
        for (const [key, value] of Object.entries(kept))
          localStorage.setItem(`hv_${key}`, JSON.stringify(value));
      }, settings);
      await page.goto(server.url);
      return page;
    });
  },
});
