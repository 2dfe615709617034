import { chromium, type Browser } from '@playwright/test';
import { Hono } from 'hono';
import { localDateStr } from '@/domain/dates';
import { listen } from '../dev/listen';
import { builtPage, page } from '../dev/page';
import { TestServer } from '../tests/server';
import { sample } from '../tools/sample';
import { alternate, type Figure } from './figure';

const EMPTY = `<!doctype html><html><head><link rel="stylesheet" href="./fonts/fonts.css"></head>
<body><main><p style="font-family:Inter">Diary</p>
<p style="font-family:'Material Symbols Rounded'">book</p></main></body></html>`;

/** Milliseconds until the first words stand there in their own fonts, on a slow phone that knows nothing yet. */
async function open(browser: Browser, url: string): Promise<number> {
  const context = await browser.newContext({ viewport: { width: 390, height: 844 } });
  const page = await context.newPage();
  const session = await context.newCDPSession(page);
  await session.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  await page.goto(url, { waitUntil: 'commit' });
  const time = await page.evaluate(async () => {
    while (!document.querySelector('main')?.innerText.trim())
      await new Promise(requestAnimationFrame);
    await document.fonts.ready;
    await new Promise(requestAnimationFrame);
    return performance.now();
  });
  await context.close();
  return time;
}

export const opening: Figure = {
  what: 'Opening the diary, cold, on a slow phone',
  beside: 'an empty page with the same fonts',
  unit: 'ms',
  atMost: 3,
  async measure() {
    const server = await TestServer.start();
    await server.fill(sample(localDateStr(new Date())));
    const empty = new Hono().get('/', (c) => c.html(EMPTY)).route('/', page(builtPage(), ''));
    const baseline = await listen(empty, 0, '127.0.0.1');
    const browser = await chromium.launch({ executablePath: process.env.CHROMIUM || undefined });
    try {
      return await alternate(
        9,
        () => open(browser, server.url),
        () => open(browser, baseline.url),
      );
    } finally {
      await browser.close();
      await baseline.close();
      await server.close();
    }
  },
};
