import { chromium, type Browser, type Page } from '@playwright/test';
import { Hono } from 'hono';
import { localDateStr } from '@/domain/dates';
import { listen } from '../server/listen';
import { builtPage, page } from '../server/page';
import { TestServer } from '../tests/server';
import { sample } from '../tools/sample';
import { alternate, type Figure } from './figure';

interface PerformanceElementTiming extends PerformanceEntry {
  element: Element;
  renderTime: number;
}
declare global {
  interface Window {
    readable: Promise<number>;
  }
}

/** Runs in the page from its beginning: when was its first food painted, in its own font and not faded? */
function watchForFood(): void {
  window.readable = (async () => {
    const [food, painted] = await new Promise<[Element, number]>((resolve) => {
      new PerformanceObserver((list) => {
        const { element, renderTime } = list.getEntries()[0] as PerformanceElementTiming;
        resolve([element, renderTime]);
      }).observe({ type: 'element' });
      new MutationObserver((_, observer) => {
        const name = document.querySelector('main section button .name');
        name?.setAttribute('elementtiming', 'food');
        if (name) observer.disconnect();
      }).observe(document, { childList: true, subtree: true });
    });
    let isLate = document.fonts.status === 'loading';
    await document.fonts.ready;
    for (let element: Element | null = food; element; element = element.parentElement)
      while (Number(getComputedStyle(element).opacity) < 0.9) {
        isLate = true;
        await new Promise(requestAnimationFrame);
      }
    return isLate ? performance.now() : painted;
  })();
}

/** Opens a page as a slow phone does that has never seen it. */
async function onSlowPhone<Result>(
  browser: Browser,
  url: string,
  run: (page: Page) => Promise<Result>,
  rate = 4,
) {
  const context = await browser.newContext({ viewport: { width: 390, height: 844 } });
  const page = await context.newPage();
  const session = await context.newCDPSession(page);
  await session.send('Emulation.setCPUThrottlingRate', { rate });
  await page.addInitScript(watchForFood);
  await page.goto(url, { waitUntil: 'commit' });
  const result = await run(page);
  await context.close();
  return result;
}

const untilReadable = (browser: Browser, url: string) =>
  onSlowPhone(browser, url, (page) => page.evaluate(() => window.readable));

/** The same screen as plain HTML: what the browser alone needs to show it. */
const asPlainHtml = (browser: Browser, url: string) =>
  onSlowPhone(browser, url, async (page) => {
    await page.evaluate(() => window.readable);
    await page.waitForLoadState('networkidle');
    return page.evaluate(() => {
      for (const one of document.querySelectorAll('script, link[rel=modulepreload]')) one.remove();
      document.documentElement.classList.add('no-animations');
      return `<!doctype html>${document.documentElement.outerHTML}`;
    });
  });

export const opening: Figure = {
  what: 'Opening the diary, cold, on a slow phone, until the first food can be read',
  beside: 'the same screen as plain HTML',
  unit: 'ms',
  atMost: 2.4,
  async measure() {
    const server = await TestServer.start();
    await server.fill(sample(localDateStr(new Date())));
    const browser = await chromium.launch({ executablePath: process.env.CHROMIUM || undefined });
    const html = await asPlainHtml(browser, server.url);
    const plain = new Hono().get('/', (c) => c.html(html)).route('/', page(builtPage(), ''));
    const baseline = await listen(plain, 0, '127.0.0.1');
    try {
      return await alternate(
        15,
        () => untilReadable(browser, server.url),
        () => untilReadable(browser, baseline.url),
      );
    } finally {
      await browser.close();
      await baseline.close();
      await server.close();
    }
  },
};
