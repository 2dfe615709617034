/*
 * Times how soon an installed app shows its first food when requests to the API are held
 * unanswered, against the same reload with the browser offline. Both turns reload one page in one
 * browser context, so the first visit has to finish, service worker included, before the rounds
 * begin. Browser and server are closed even if a round fails.
 */
import { chromium } from '@playwright/test';
import { localDateStr } from '@/domain/dates';
import { TestServer } from '../tests/server';
import { sample } from '../tools/sample';
import { alternate, type Figure } from './figure';

/**
 * Away from home a phone may seem to have a network that leads nowhere. Then the server accepts
 * connections and never answers.
 */
export const away: Figure = {
  what: 'Opening the installed app while the server is silent',
  beside: 'opening it offline',
  unit: 'ms',
  atMost: 2,
  plus: 1200,
  async measure() {
    const server = await TestServer.start();
    await server.fill(sample(localDateStr(new Date())));
    const browser = await chromium.launch({ executablePath: process.env.CHROMIUM || undefined });
    try {
      const context = await browser.newContext({ viewport: { width: 390, height: 844 } });
      const page = await context.newPage();
      // A locator would look only twice a second.
      const food = () =>
        page.waitForFunction(() => document.querySelector('main section button .name'));
      const open = async () => {
        const begun = performance.now();
        // This resolves as soon as the response begins, which leaves the waiting to food().
        await page.reload({ waitUntil: 'commit' });
        await food();
        return performance.now() - begun;
      };
      await page.goto(server.url);
      await food();
      // An offline reload needs an active worker in control, since nothing else can answer it.
      await page.waitForFunction(
        () => navigator.serviceWorker.controller?.state === 'activated',
        null,
        { timeout: 120_000 },
      );
      return await alternate(
        5,
        async () => {
          const answer = server.faults.hold('* /api/*');
          // The hold ends even when the reload fails, so it does not reach into the offline turn.
          return open().finally(answer);
        },
        async () => {
          await context.setOffline(true);
          return open().finally(() => context.setOffline(false));
        },
      );
    } finally {
      await browser.close();
      await server.close();
    }
  },
};
