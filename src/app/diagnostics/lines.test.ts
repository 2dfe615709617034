// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { keepSecretValue } from '@/platform/secrets';
import { clearLogBuffer, getDiagnosticsLog, installLogCapture, setVerboseLogging } from '.';

/**
 * Capturing replaces the console's methods, so the originals are copied first and put back after
 * each test.
 */
const own = { ...console };
/**
 * The header ends with a row of dashes and a line break, so the second part is the log alone.
 */
const lines = () => getDiagnosticsLog().split('─\n')[1]!;

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-03-05T09:05:03.007Z'), toFake: ['Date'] });
  for (const method of ['log', 'info', 'warn'] as const) console[method] = () => {};
  installLogCapture();
  clearLogBuffer();
});
afterEach(() => {
  vi.useRealTimers();
  Object.assign(console, own);
});

test('a log line has the time, the level and the text, but no secrets', () => {
  // The test doesn't wait for this promise, so the value must be masked from the very next line
  // on.
  keepSecretValue('hv_gotifyToken', '"A1b2C3d4"').catch(() => {});
  console.info('a', 42, { b: [1] }, null, undefined);
  console.warn('failed: /message?token=A1b2C3d4');
  expect(lines()).toBe(
    '[09:05:03.007] [INFO] a 42 {"b":[1]} null undefined\n' +
      '[09:05:03.007] [WARN] failed: /message?token=•••',
  );
});

test('the log keeps the latest 500 lines, and 1000 in detailed mode', () => {
  const count = () => lines().split('\n').length;
  for (let line = 0; line < 600; line++) console.log(line);
  expect([count(), lines().split('\n')[0]]).toEqual([500, '[09:05:03.007] [LOG] 100']);
  setVerboseLogging(true);
  for (let line = 0; line < 600; line++) console.log(line);
  // The 500 lines that were kept and 600 new ones make 1100, of which 1000 stay.
  expect(count()).toBe(1000);
  clearLogBuffer();
  expect(lines()).toBe('');
});
