/*
 * Times opening the statistics of ten years, and switching to another metric there, on a throttled
 * page beside a plain HTML copy of the statistics. onUsedPhone fills the server, visits the
 * statistics once and takes the copy from that visit, then hands two ways of opening a page to the
 * figure. All pages share one browser context, so later ones find what the first visit stored.
 * untilDrawn runs inside the page, where it makes the change and watches the chart's label.
 */
import type { Page } from '@playwright/test';
import { inParts } from '@/domain/parts';
import { alternate, type Figure } from './figure';
import { asPlainHtml, newPhone, servePlain, slowPage, withServer } from './slow-phone';
import { days } from './ten-years';

/**
 * Runs in the page. It returns how long it takes after a new address, or a click, until another
 * chart is painted.
 */
async function untilDrawn(change: string): Promise<number> {
  // This is undefined when no chart is shown yet, as on the way from the first screen.
  const before = document.querySelector('[role=slider]:has(canvas)')?.ariaLabel;
  const begun = performance.now();
  if (change.startsWith('#')) location.hash = change;
  else document.querySelector<HTMLElement>(change)!.click();
  // A missing or busy chart has no label here, so the loop goes on. It ends only at a label that
  // differs from the earlier one, so a change that keeps the label would never finish.
  for (let now = before; !now || now === before;) {
    await new Promise(requestAnimationFrame);
    now = document.querySelector('[aria-busy=false] [role=slider]:has(canvas)')?.ariaLabel;
  }
  // Frame callbacks run before their frame is painted, so only the second one can follow a paint
  // of the new chart.
  await new Promise(requestAnimationFrame);
  await new Promise(requestAnimationFrame);
  return performance.now() - begun;
}
const STATISTICS = '#/statistics?range=all';
/**
 * The chip after the pressed one, so each click moves one further. Seven rounds and the warm-up
 * take eight clicks, and the row has to be long enough for them.
 */
const ANOTHER = '.chip[aria-pressed=true] + .chip';

/** Measures on the phone of somebody who has looked at their ten years of statistics before. */
const onUsedPhone = (
  measure: (phone: {
    openApp(): Promise<Page>;
    openPlain(): Promise<number>;
  }) => ReturnType<Figure['measure']>,
) =>
  withServer({}, async (server, browser) => {
    // The days are pushed in parts of 500, so that no request has to carry all ten years.
    for (const diary of inParts(days(), 500)) await server.anybody.post('/sync/push', { diary });
    const context = await newPhone(browser);
    async function openApp() {
      const page = await slowPage(context);
      await page.goto(server.url);
      await page.waitForLoadState('networkidle');
      return page;
    }
    const first = await openApp();
    await first.evaluate(untilDrawn, STATISTICS);
    await first.waitForLoadState('networkidle');
    const plain = await servePlain(await asPlainHtml(first));
    await first.close();
    async function openPlain() {
      const page = await slowPage(context);
      await page.goto(plain.url);
      const time = await page.evaluate(async () => {
        await document.fonts.ready;
        await new Promise(requestAnimationFrame);
        await new Promise(requestAnimationFrame);
        // This counts from the start of the navigation, so it includes loading the page.
        return performance.now();
      });
      await page.close();
      return time;
    }
    return measure({ openApp, openPlain }).finally(plain.close);
  });

const beside = 'the same screen as plain HTML';

export const statistics: Figure[] = [
  {
    what: 'Opening the statistics of ten years on a slow phone',
    beside,
    unit: 'ms',
    atMost: 6,
    measure: () =>
      onUsedPhone(({ openApp, openPlain }) =>
        alternate(
          7,
          async () => {
            const page = await openApp();
            const time = await page.evaluate(untilDrawn, STATISTICS);
            await page.close();
            return time;
          },
          openPlain,
        ),
      ),
  },
  {
    what: 'Another metric over ten years in the statistics, with its chart, on a slow phone',
    beside,
    unit: 'ms',
    atMost: 1.5,
    measure: () =>
      onUsedPhone(async ({ openApp, openPlain }) => {
        const page = await openApp();
        // This chart is not timed. It gives the first click a label to differ from.
        await page.evaluate(untilDrawn, STATISTICS);
        return alternate(7, () => page.evaluate(untilDrawn, ANOTHER), openPlain);
      }),
  },
];
