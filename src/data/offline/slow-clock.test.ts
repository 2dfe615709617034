/*
 * Checks that corrections win by their real order when the browser's clock is two hours behind.
 * The same diary item is changed directly on the server and through the app, first offline and
 * then online.
 */
import { expect, test, vi } from 'vitest';
import { HOUR } from '@/domain/lengths-of-time';
import { startBrowser } from '../../../tests/support/signed-in';

const DATE = '2026-03-05';

// Only the app's clock module is slow. The test's own dates keep the real time, so a correction
// made at 12:00 would bear 10:00 by the app's clock.
vi.mock('@/platform/clock', () => {
  const now = () => new Date(Date.now() - 2 * HOUR);
  return { now, nowIso: () => now().toISOString() };
});

test('an entry corrected offline in a browser whose clock is behind wins over an older correction', async () => {
  const { ann, connect, ZvApi, updateDiaryItem, flushOutbox } = await startBrowser();
  const oats = { uuid: 'oats', meal: 0, name: 'Oats', nutrition: {}, quantity: 1 };
  const correct = (quantity: number) => {
    const updatedAt = new Date().toISOString().replace('Z', '+00:00');
    return ann.put(`/diary/${DATE}`, { items: [{ ...oats, quantity, updatedAt }] });
  };
  await correct(2);
  await ZvApi.getDiaryDate(DATE);
  connect(false);
  await correct(3);
  // The pause makes the next correction later by real time, because two times in the same
  // millisecond would be equal.
  await new Promise((resolve) => setTimeout(resolve, 20));
  await updateDiaryItem('oats', { quantity: 4 }, DATE);
  expect(await ZvApi.getDiaryDate(DATE)).toMatchObject({ items: [{ quantity: 4 }] });
  connect(true);
  expect(await flushOutbox()).toBe(true);
  expect(await ann.get(`/diary/${DATE}`)).toMatchObject({ items: [{ quantity: 4 }] });

  await updateDiaryItem('oats', { quantity: 5 }, DATE);
  expect(await ann.get(`/diary/${DATE}`)).toMatchObject({ items: [{ quantity: 5 }] });
});
