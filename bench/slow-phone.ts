import { chromium, type Browser, type BrowserContext, type Page } from '@playwright/test';
import { Hono } from 'hono';
import { compress } from 'hono/compress';
import { listen } from '../server/listen';
import { builtPage, servePage } from '../server/page';
import { TestServer, type Contents } from '../tests/server';

/** A phone that has never seen the app. `slowPage` opens its pages. */
export const newPhone = (browser: Browser) =>
  browser.newContext({ viewport: { width: 390, height: 844 }, reducedMotion: 'reduce' });

/** A page on a processor that is four times slower than this one. */
export async function slowPage(context: BrowserContext): Promise<Page> {
  const page = await context.newPage();
  const session = await context.newCDPSession(page);
  await session.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  return page;
}

/** Returns what the page shows at this moment, as HTML without any script. */
export const asPlainHtml = (page: Page): Promise<string> =>
  page.evaluate(() => {
    for (const canvas of document.querySelectorAll('canvas')) {
      const image = new Image();
      image.src = canvas.toDataURL();
      image.style.cssText = canvas.style.cssText;
      canvas.replaceWith(image);
    }
    for (const one of document.querySelectorAll('script, link[rel=modulepreload]')) one.remove();
    document.documentElement.classList.add('no-animations');
    return `<!doctype html>${document.documentElement.outerHTML}`;
  });

/** Serves such HTML in the same way as the app, with its styles, fonts and icons. */
export const servePlain = (html: string) =>
  listen(
    new Hono()
      .use(compress())
      .get('/', (c) => c.html(html))
      .route('/', servePage(builtPage(), '')),
    0,
    '127.0.0.1',
  );

export async function withServer<Result>(
  contents: Contents,
  run: (server: TestServer, browser: Browser) => Promise<Result>,
): Promise<Result> {
  const server = await TestServer.start();
  const browser = await chromium.launch({ executablePath: process.env.CHROMIUM || undefined });
  try {
    await server.fill(contents);
    return await run(server, browser);
  } finally {
    await browser.close();
    await server.close();
  }
}
