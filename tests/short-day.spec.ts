/*
 * Plays one short day of diary use in a real browser: a breakfast for yesterday, then water, lunch
 * and dinner for today. The steps stand once, in live, which needs only a tab and a server; one
 * test gives it the Playwright page, the other a WebKit tab that it opens and closes itself. What
 * the screen shows is compared with the days that the server has stored.
 */
import { writeFile } from 'node:fs/promises';
import { addDays, localDateStr } from '@/domain/dates';
import type { DiaryDay } from '@/domain/records';
import { expect, test } from './journey';
import type { TestServer } from './server';
import { openWebKit, type Tab } from './support/webkit';

// The wait for an activated service worker in live can end only if the browser may register one.
test.use({ serviceWorkers: 'allow' });
// Browsers are slow to open on a busy machine.
test.describe.configure({ timeout: 600_000 });

const today = localDateStr(new Date());
const yogurt = { name: 'Greek yogurt', portion: 100, unit: 'g', nutrition: { calories: 97 } };

/** Does what has to work in each browser. */
async function live(tab: Tab, server: TestServer) {
  // An aria-label has to match as a whole, while the text of a button without one only has to
  // contain the name.
  const tap = (name: string) =>
    tab.click(`//button[@aria-label="${name}" or not(@aria-label) and contains(., "${name}")]`);
  const see = (text: string, place = '//main') =>
    tab.waitForSelector(`${place}[contains(normalize-space(.), "${text}")]`);
  const seeIn = (meal: string, text: string) => see(text, `//section[contains(., "${meal}")]`);
  /** Types over what is in the field that has just got the focus. */
  async function type(text: string) {
    await tab.waitForSelector('input:focus');
    await tab.keyboard.type(text);
  }
  async function log(kcal: string, meal: string) {
    await tap(`Quick calories for ${meal}`);
    await type(`${kcal}\n`);
    await seeIn(meal, `${kcal} kcal`);
  }
  // An item without a quantity counts once; two portions of yogurt give 2 × 97 = 194.
  const energies = async (date: string) => {
    const { items }: DiaryDay = await server.anybody.get(`/diary/${date}`);
    return items.map(({ quantity, nutrition }) => (quantity ?? 1) * nutrition.calories!);
  };

  await server.fill({ foods: [yogurt] });
  await tab.goto(server.url);
  // Afterwards the browser has the whole page, and can do without the server.
  await expect
    .poll(() => tab.evaluate(() => navigator.serviceWorker.controller?.state), { timeout: 240_000 })
    .toBe('activated');
  await tap('Previous Day');
  await see('Yesterday');
  await tap('Add food to Breakfast');
  await type('yog');
  await tap('Greek yogurt');
  await tap('Add to Diary');
  await seeIn('Breakfast', '97 kcal');
  await tap('Greek yogurt');
  await type('2\n');
  await seeIn('Breakfast', '194 kcal');
  await tap('Statistics');
  await see('194');
  await expect.poll(() => energies(addDays(today, -1))).toEqual([194]);

  await tap('Diary');
  await tap('Next Day');
  await see('Today');
  await tap('Log Water');
  await tab.waitForSelector('[role="dialog"] svg[role="img"]');
  const bottle = () => document.querySelector('[role="dialog"] svg[role="img"]')!.clientWidth;
  expect(await tab.evaluate(bottle)).toBe(96);
  await tap('Close');
  // The whole list is compared below, so a lunch that was stored twice, as [500, 500], would fail.
  server.faults.loseAnswer('PUT /api/diary/:date', 1);
  await log('500', 'Lunch');
  await expect.poll(() => energies(today)).toEqual([500]);
  await server.restart(async () => {
    await tab.reload();
    await seeIn('Lunch', '500 kcal');
    await log('600', 'Dinner');
  });
  await expect.poll(() => energies(today), { timeout: 240_000 }).toEqual([500, 600]);
}

test('a short day', ({ page, server }) => live(page, server));

test('a short day @webkit', async ({ server }, info) => {
  const tab = await openWebKit();
  try {
    await live(tab, server);
  } catch (error) {
    // The picture has to be taken before the finally block closes the tab, and throwing again
    // keeps the test failed.
    await writeFile(info.outputPath('webkit.png'), await tab.screenshot());
    throw error;
  } finally {
    await tab.close();
  }
});
