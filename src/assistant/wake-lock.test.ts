/*
 * Runs the wake lock against a fake `document` and `navigator` whose requests are collected in
 * `locks`, so the test can tell whether any lock is still held.
 */
import { afterEach, expect, test, vi } from 'vitest';

afterEach(() => vi.unstubAllGlobals());

test('the screen stays on as long as something needs it, also after the page was hidden', async () => {
  const locks: { released: boolean; release(): Promise<void> }[] = [];
  const request = async () => {
    const lock = { released: false, release: async () => void (lock.released = true) };
    locks.push(lock);
    return lock;
  };
  const page = Object.assign(new EventTarget(), { hidden: false });
  vi.stubGlobal('document', page);
  vi.stubGlobal('navigator', { wakeLock: { request } });
  const { acquireWakeLock } = await import('./wake-lock');
  const isOn = () => locks.some(({ released }) => !released);

  const first = await acquireWakeLock();
  await vi.waitUntil(isOn);
  const second = await acquireWakeLock();
  await first();
  // A repeated call finds its ticket already deleted, so it must not release the lock that the
  // second caller still needs.
  await first();
  expect(isOn()).toBe(true);
  // Stands for the browser dropping the lock. `hidden` is false, so the event makes the module
  // request another.
  locks[0]!.released = true;
  page.dispatchEvent(new Event('visibilitychange'));
  await vi.waitUntil(isOn);
  await second();
  expect(isOn()).toBe(false);
});
