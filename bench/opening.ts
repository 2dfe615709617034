/*
 * Opens the diary on a throttled page and measures until its first food can be read, either in
 * time or in kilobytes fetched. A script that is injected before the page's own code marks the
 * food's name for element timing and leaves a promise on window, which is then awaited inside the
 * page. The baseline is a copy of the rendered screen without scripts, so one visit to the app has
 * to settle before the rounds begin. Each opening gets a new browser context, so no cache is
 * carried over.
 */
import type { Browser } from '@playwright/test';
import { localDateStr } from '@/domain/dates';
import { sample } from '../tools/sample';
import { alternate, type Figure } from './figure';
import { asPlainHtml, newPhone, servePlain, slowPage, withServer } from './slow-phone';

interface PerformanceElementTiming extends PerformanceEntry {
  element: Element;
  renderTime: number;
}
declare global {
  interface Window {
    readable: Promise<number>;
  }
}

/**
 * Runs in the page from its beginning. It notes when the first food was painted in its own font,
 * and not faded.
 */
function watchForFood(): void {
  // Playwright sends this function to the page as source text, so its body can use nothing from
  // this module.
  window.readable = (async () => {
    const [food, painted] = await new Promise<[Element, number]>((resolve) => {
      new PerformanceObserver((list) => {
        const { element, renderTime } = list.getEntries()[0] as PerformanceElementTiming;
        resolve([element, renderTime]);
      }).observe({ type: 'element' });
      new MutationObserver((_, observer) => {
        const name = document.querySelector('main section button .name');
        // Only a marked element is reported. Mutation callbacks run before the next paint, so the
        // mark is there in time for the name's first one.
        name?.setAttribute('elementtiming', 'food');
        if (name) observer.disconnect();
      }).observe(document, { childList: true, subtree: true });
    });
    // While a font is loading, the text may be painted in another one or not at all. Then the
    // paint time does not count, and the current time is returned at the end.
    let isLate = document.fonts.status === 'loading';
    await document.fonts.ready;
    // A faded ancestor fades the food too, so each element up to the root has to reach an opacity
    // of 0.9.
    for (let element: Element | null = food; element; element = element.parentElement)
      while (Number(getComputedStyle(element).opacity) < 0.9) {
        isLate = true;
        await new Promise(requestAnimationFrame);
      }
    return isLate ? performance.now() : painted;
  })();
}

/** Opens a page on a slow phone that has never seen it, and measures until its first food can be read. */
async function open(browser: Browser, url: string) {
  const context = await newPhone(browser);
  const page = await slowPage(context);
  await page.addInitScript(watchForFood);
  await page.goto(url, { waitUntil: 'commit' });
  const { time, fetched } = await page.evaluate(async () => {
    const time = await window.readable;
    const files = performance.getEntries().filter((entry) => 'transferSize' in entry);
    // Responses that were still unfinished when the food could be read are left out, and so are
    // entries whose responseEnd is 0.
    return {
      time,
      fetched: (files as PerformanceResourceTiming[])
        .filter(({ responseEnd }) => responseEnd && responseEnd <= time)
        .reduce((sum, { transferSize }) => sum + transferSize / 1000, 0),
    };
  });
  return { time, fetched, page };
}

const besidePlainHtml = (rounds: number, measured: 'time' | 'fetched') => () =>
  withServer(sample(localDateStr(new Date())), async (server, browser) => {
    const first = await open(browser, server.url);
    await first.page.waitForLoadState('networkidle');
    const baseline = await servePlain(await asPlainHtml(first.page));
    await first.page.context().close();
    const openAt = (url: string) => async () => {
      const { page, ...figures } = await open(browser, url);
      await page.context().close();
      return figures[measured];
    };
    return alternate(rounds, openAt(server.url), openAt(baseline.url)).finally(baseline.close);
  });

export const opening: Figure[] = [
  {
    what: 'Opening the diary, cold, on a slow phone, until the first food can be read',
    beside: 'the same screen as plain HTML',
    unit: 'ms',
    atMost: 2,
    measure: besidePlainHtml(15, 'time'),
  },
  {
    what: 'All that is fetched before the first food can be read',
    beside: 'the same screen as plain HTML',
    unit: 'kB',
    atMost: 2.2,
    measure: besidePlainHtml(3, 'fetched'),
  },
];
