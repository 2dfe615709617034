/*
 * Checks when the phone's copy counts as a person's own, by setting `accountGate` directly and
 * changing the way and address that a fake runtime reports.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { accountGate, gateKey, localCopyIsCurrent, whenLocalCopyIsCurrent } from './gate';

/**
 * The mock's factory runs while the imports load, before an ordinary constant here would have its
 * value.
 */
const phone = vi.hoisted(() => ({ way: 'phone with server', url: 'https://Home.example/' }));
vi.mock('../runtime', () => ({
  getAuthToken: () => null,
  getWay: () => phone.way,
  getServerUrl: () => phone.url,
  needsNativeSetup: () => false,
}));

const ready = (userId: number) =>
  accountGate.set({ state: 'ready', key: gateKey(userId), error: null });

beforeEach(() => {
  Object.assign(phone, { way: 'phone with server', url: 'https://Home.example/' });
  accountGate.set({ state: 'idle', key: null, error: null });
  vi.useFakeTimers();
});

test('the phone’s copy counts as current only for its person and its server', () => {
  expect(localCopyIsCurrent(7)).toBe(false);
  ready(7);
  expect([localCopyIsCurrent(7), localCopyIsCurrent(8)]).toEqual([true, false]);
  // Capitals and the final slash don't count: both spellings give the same key, ending in #7.
  phone.url = 'https://home.example';
  expect(localCopyIsCurrent(7)).toBe(true);
  phone.url = 'https://other.example';
  expect(localCopyIsCurrent(7)).toBe(false);
  phone.way = 'phone alone';
  expect(localCopyIsCurrent(7)).toBe(true);
});

test('waiting for a person’s copy ends when it is current, or when the time is up', async () => {
  const waiting = whenLocalCopyIsCurrent(7, 500);
  const late = whenLocalCopyIsCurrent(9, 500);
  // Another person's copy must not end the wait for person 7.
  ready(8);
  ready(7);
  await expect(waiting).resolves.toBe(true);
  await vi.advanceTimersByTimeAsync(500);
  await expect(late).resolves.toBe(false);
});
