/*
 * Times a first visit over a slowed line until an activated service worker controls the page, then
 * one download of as many bytes over a second line of the same speed. The visit has to come first,
 * because the bytes it received decide the size of the download.
 */
import { Hono } from 'hono';
import { localDateStr } from '@/domain/dates';
import { listen } from '../server/listen';
import { sample } from '../tools/sample';
import type { Figure } from './figure';
import { time } from './phone';
import { slowLine } from './slow-line';
import { newPhone, withServer } from './slow-phone';

/** Returns how long it takes to fetch this many bytes in one piece. */
async function fetchAtOnce(bytes: number): Promise<number> {
  const app = new Hono().get('*', (c) => c.body(new Uint8Array(bytes)));
  const server = await listen(app, 0, '127.0.0.1');
  const line = await slowLine(server.url);
  // The clock runs until the whole body has arrived, not only its headers.
  return time(async () => (await fetch(line.url)).arrayBuffer()).finally(() => {
    line.cut();
    return server.close();
  });
}

/** After a short first visit, people may open the app where there is no network. */
export const firstVisit: Figure = {
  what: 'A first visit on a slow line, until the app opens without a network',
  beside: 'fetching as many bytes in one piece',
  unit: 'ms',
  atMost: 2,
  measure: () =>
    withServer(sample(localDateStr(new Date())), async (server, browser) => {
      const line = await slowLine(server.url);
      const page = await (await newPhone(browser)).newPage();
      const value = await time(async () => {
        await page.goto(line.url);
        await page.waitForFunction(
          () => navigator.serviceWorker.controller?.state === 'activated',
          null,
          { timeout: 120_000 },
        );
      });
      // Cutting the line before its bytes are read keeps later traffic out of the baseline.
      line.cut();
      return { value, baseline: await fetchAtOnce(line.received()) };
    }),
};
