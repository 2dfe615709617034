/*
 * Checks that the later of two offline corrections wins, even if the browser's clock is moved
 * between them. The mocked clock reads a shared offset at each call, so a test can move it while
 * the app runs.
 */
import { expect, test, vi } from 'vitest';
import { HOUR, MINUTE } from '@/domain/lengths-of-time';
import { startBrowser } from '../../../tests/support/signed-in';

const DATE = '2026-03-05';

/** How far this browser's clock is ahead. */
const clock = vi.hoisted(() => ({ ahead: 0 }));
vi.mock('@/platform/clock', () => {
  const now = () => new Date(Date.now() + clock.ahead);
  return { now, nowIso: () => now().toISOString() };
});

// In the second case the clock falls back by about 70 years, so by its bare times the correction
// to 2 would look older than the one to 3.
test.each([
  ['a clock that is fast until then', 20 * MINUTE, 20 * MINUTE],
  ['a clock that is set right meanwhile', 70 * 365 * 24 * HOUR, 0],
])('with %s the last correction of a change that waits stays', async (_, before, after) => {
  clock.ahead = 0;
  const { ann, connect, ZvApi, flushOutbox, ...app } = await startBrowser();
  const day = () => ann.get(`/diary/${DATE}`);
  // One number goes into the item, the note and the body stats, so the result shows for each which
  // correction won.
  async function correct(quantity: number) {
    await app.updateDiaryItem('oats', { quantity }, DATE);
    await app.saveDiaryNote(`${quantity}`, DATE);
    await app.saveBodyStats({ weight: quantity }, DATE);
  }
  await ann.put(`/diary/${DATE}`, {
    items: [{ uuid: 'oats', meal: 0, name: 'Oats', quantity: 1 }],
  });
  await ZvApi.getDiaryDate(DATE);
  connect(false);
  clock.ahead = before;
  await correct(3);
  clock.ahead = after;
  connect(true);
  // The page hears from the server here, after the clock was moved and before the second
  // correction.
  await ZvApi.getFoods();
  connect(false);
  await correct(2);
  connect(true);
  expect(await flushOutbox()).toBe(true);
  const said = { items: [{ quantity: 2 }], notes: '2', body_stats: { weight: 2 } };
  expect(await day()).toMatchObject(said);
});
