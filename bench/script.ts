/*
 * Compares the compressed size of the scripts that were loaded when the first screen showed words
 * with that of a tiny Svelte app, built here in memory. The browser tells only which scripts were
 * loaded. Their sizes come from the built files on disk, so both sides are compressed in the same
 * way.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { gzipSync } from 'node:zlib';
import { chromium } from '@playwright/test';
import { svelte } from '@sveltejs/vite-plugin-svelte';
import { build, type Rolldown } from 'vite';
import { builtPage } from '../server/page';
import { TestServer } from '../tests/server';
import type { Figure } from './figure';

const kilobytes = (code: string | Buffer) => gzipSync(code, { level: 9 }).length / 1000;
const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0);

/** Returns how much the browser had fetched when the first screen showed words. */
async function beforeFirstScreen(): Promise<number> {
  const server = await TestServer.start();
  const browser = await chromium.launch({ executablePath: process.env.CHROMIUM || undefined });
  try {
    const page = await browser.newPage();
    await page.goto(server.url, { waitUntil: 'commit' });
    const fetched = await page.evaluate(async () => {
      // This looks once per frame, and white space alone does not count as words.
      while (!document.querySelector('main')?.innerText.trim())
        await new Promise(requestAnimationFrame);
      return performance.getEntriesByType('resource').map(({ name }) => new URL(name).pathname);
    });
    const scripts = fetched.filter((path) => path.endsWith('.js'));
    // The paths begin with a slash. join() still puts them below the folder, where resolve() would
    // start again at the root.
    const files = await Promise.all(scripts.map((path) => readFile(join(builtPage(), path))));
    return sum(files.map(kilobytes));
  } finally {
    await browser.close();
    await server.close();
  }
}

async function smallestApp(): Promise<number> {
  // No configuration file is read, so the app's own settings cannot change the baseline. With
  // write off, the result is returned and nothing reaches the disk.
  const { output } = (await build({
    configFile: false,
    logLevel: 'silent',
    plugins: [svelte({ configFile: false })],
    build: {
      write: false,
      rolldownOptions: { input: fileURLToPath(new URL('smallest/main.ts', import.meta.url)) },
    },
  })) as Rolldown.RolldownOutput;
  // Styles and other assets count as 0, because only script is compared.
  return sum(output.map((file) => (file.type === 'chunk' ? kilobytes(file.code) : 0)));
}

export const script: Figure = {
  what: 'Script before the first screen, compressed',
  beside: "Svelte's smallest app with a list",
  unit: 'kB',
  atMost: 10,
  async measure() {
    return { value: await beforeFirstScreen(), baseline: await smallestApp() };
  },
};
