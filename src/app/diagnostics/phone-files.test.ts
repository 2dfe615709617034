// @vitest-environment jsdom
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startPhone } from '../../../dev/phone/in-process';

const METHODS = ['log', 'info', 'warn', 'error', 'debug'] as const;
const own = { ...console };

beforeEach(() => {
  // With `setTimeout` faked, the two seconds before a write pass only when a test moves the clock.
  vi.useFakeTimers({ now: new Date('2026-03-05T09:05:03.007Z'), toFake: ['Date', 'setTimeout'] });
  for (const method of METHODS) console[method] = () => {};
});
afterEach(() => {
  vi.useRealTimers();
  Object.assign(console, own);
});

/** Waits for the phone while the clock stands still. */
async function until(test: () => unknown): Promise<void> {
  // `setImmediate` is not faked, so real file operations can finish between two checks.
  while (!(await test())) await new Promise(setImmediate);
}

async function openPhone(mode: 'server' | 'local' = 'server') {
  const device = startPhone();
  localStorage.setItem('zv:nativeMode', mode);
  localStorage.setItem('zv:lastServerUrl', 'https://home');
  // Imported only after the phone has started and its storage is filled, so code that runs on
  // import already finds both.
  const diagnostics = await import('.');
  diagnostics.installLogCapture();
  return { ...diagnostics, file: (path = '') => join(device.phone.folder, 'files', path) };
}

// This test runs first, because the listeners of a page outlive it and would record the crashes of
// the next test.
test('a crash is saved in a file with the last log lines, and only the newest five files stay', async () => {
  const { file, getCrashFileInfo, hasCrashFile } = await openPhone();
  mkdirSync(file('crashes'), { recursive: true });
  // The files are dated one to five seconds after the start of 1970, so `1.log` is the oldest and
  // has to make way for the new crash.
  for (const day of [1, 2, 3, 4, 5]) {
    writeFileSync(file(`crashes/${day}.log`), '');
    utimesSync(file(`crashes/${day}.log`), day, day);
  }
  console.log('breakfast');
  window.dispatchEvent(
    new ErrorEvent('error', { message: 'no porridge', filename: 'app.js', lineno: 3, colno: 9 }),
  );
  // The event doesn't wait for the report. Deleting the surplus file is the last step, so once it
  // is gone the rest is done.
  await until(() => !existsSync(file('crashes/1.log')));

  const path = 'crashes/crash-2026-03-05T09-05-03.log';
  expect(readdirSync(file('crashes'))).toHaveLength(5);
  expect((await getCrashFileInfo())!.path).toBe(path);
  // The header ends with a line break and the report adds another, hence the empty first line.
  expect(readFileSync(file(path), 'utf8').split('─\n')[1]).toBe(
    [
      '',
      '--- CRASH ---',
      'Kind: uncaught error',
      'Message: no porridge',
      'Source: app.js:3:9',
      '',
      '--- LAST 2 BUFFER LINES ---',
      '[09:05:03.007] [LOG] breakfast',
      '[09:05:03.007] [ERROR] [uncaught] no porridge at app.js:3',
    ].join('\n'),
  );

  rmSync(file(path));
  // The order matters: the first call finds the file missing and clears the marker, which the
  // second then reads.
  expect([await getCrashFileInfo(), hasCrashFile()]).toEqual([null, false]);
});

test.each([
  ['server', 'native (server)', true],
  ['local', 'native (local)', false],
] as const)('a phone used as "%s" is %s', async (mode, name, hasServer) => {
  const { getDiagnosticsLog, setDiagnosticsVersion } = await openPhone(mode);
  setDiagnosticsVersion('v1.4.0');
  const [first, second] = getDiagnosticsLog().split('\n');
  expect(first).toBe(`Zelvora v1.4.0 · ${name} · 2026-03-05T09:05:03.007Z`);
  // Both modes have a stored server address, but a phone used alone must not show it.
  expect(second === 'Server: https://home').toBe(hasServer);
});

test('each day has one log file, and only a week of them stays', async () => {
  const { file, getLogFileInfo, setVerboseLogging } = await openPhone();
  // Logged while verbose logging is still off, so this line must not reach the file.
  console.log('before');
  setVerboseLogging(true);
  console.log('one');
  // This writes the waiting lines at once, so the clock needn't move. The second call below
  // appends to the same file without another header.
  const info = (await getLogFileInfo())!;
  console.log('two');
  await getLogFileInfo();
  expect(info.path).toBe('logs/zelvora-2026-03-05.log');
  const [header, text] = readFileSync(file(info.path), 'utf8').split('─\n');
  expect(header).toContain('Server: https://home');
  expect(text).toBe('[09:05:03.007] [LOG] one\n[09:05:03.007] [LOG] two\n');

  writeFileSync(file('logs/zelvora-2026-02-01.log'), 'old');
  // `utimesSync` takes seconds, hence the division. On the faked 5 March the limit is 26 February,
  // so a file of 1 February is too old.
  utimesSync(file('logs/zelvora-2026-02-01.log'), 0, new Date('2026-02-01').getTime() / 1000);
  setVerboseLogging(true);
  // Switching verbose logging on starts the deletion without waiting for it, so the test waits
  // until only today's file is left.
  await until(() => readdirSync(file('logs')).length === 1);
});

test('new log lines are written to the file after two seconds', async () => {
  const { file, setVerboseLogging } = await openPhone();
  setVerboseLogging(true);
  console.log('one');
  // One millisecond before the timer ends not even the folder exists.
  await vi.advanceTimersByTimeAsync(1999);
  expect(existsSync(file('logs'))).toBe(false);
  await vi.advanceTimersByTimeAsync(1);
  await until(() => existsSync(file('logs/zelvora-2026-03-05.log')));
});
