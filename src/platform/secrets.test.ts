/*
 * Tests that secrets outlive a reload, move out of plain storage and stay out of log lines.
 * `reload` gives each step a module with empty memory, while the faked storage keeps its content,
 * so a value read afterwards must have been stored. Every test starts with an empty database and
 * an empty `plain` map.
 */
import 'fake-indexeddb/auto';
import { IDBFactory } from 'fake-indexeddb';
import { beforeEach, expect, test, vi } from 'vitest';
import { startPhone } from '../../dev/phone/in-process';

const plain = new Map<string, string>();

/** Loads the modules again, as a reload of the page does. The storage stays. */
async function reload() {
  // Without this, `import` would return the same module, whose memory still holds the values.
  vi.resetModules();
  const secrets = await import('./secrets');
  await secrets.loadSecrets();
  return secrets;
}

beforeEach(() => {
  plain.clear();
  vi.stubGlobal('indexedDB', new IDBFactory());
  // Has no `setItem`, so code that tried to write a plain copy would throw.
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => plain.get(key) ?? null,
    removeItem: (key: string) => plain.delete(key),
  });
});

test('a phone stores secrets in its key store and nowhere else', async () => {
  const device = startPhone();
  await (await reload()).keepSecretValue('a', 'porridge');
  device.restart();
  expect((await reload()).readSecretValue('a')).toBe('porridge');
  expect(device.phone.localStorage.size).toBe(0);
});

/** Returns everything in the browser's store as text. */
async function stored(): Promise<string> {
  const { openDB } = await import('idb');
  const database = await openDB('zelvora-secrets');
  const rows = await database.getAll('secrets');
  database.close();
  // Latin-1 turns each byte into one character, so an unsealed ASCII value would show up in this
  // text.
  return rows.map((row) => (row.data ? Buffer.from(row.data).toString('latin1') : row)).join();
}

test.each([
  ['sealed', true],
  ['as it stands without Web Crypto', false],
])('a secret survives a reload, %s', async (_how, secure) => {
  // Leaves out `subtle`, so nothing can be encrypted. `getRandomValues` must stay bound, because
  // it throws when called on another object.
  if (!secure) vi.stubGlobal('crypto', { getRandomValues: crypto.getRandomValues.bind(crypto) });
  const before = await reload();
  // Neither write is awaited before the next line: the later value must be readable at once, and
  // must also be the one that remains stored.
  const written = [before.keepSecretValue('a', 'first'), before.keepSecretValue('a', 'porridge')];
  expect(before.readSecretValue('a')).toBe('porridge');
  await Promise.all(written);
  expect((await stored()).includes('porridge')).toBe(!secure);

  const after = await reload();
  expect(after.readSecretValue('a')).toBe('porridge');
  await after.keepSecretValue('a', null);
  expect((await reload()).readSecretValue('a')).toBeNull();
});

test('a plain copy moves to the key store once, and never replaces a newer value', async () => {
  plain.set('old', 'token').set('both', 'stale');
  const secrets = await reload();
  await secrets.keepSecretValue('both', 'newer');
  await secrets.adoptPlainCopy('old');
  await secrets.adoptPlainCopy('both');
  // The stale copy is removed as well, although its value wasn't taken over.
  expect(plain.size).toBe(0);
  const after = await reload();
  expect([after.readSecretValue('old'), after.readSecretValue('both')]).toEqual(['token', 'newer']);
});

test('if the key store can’t be written, the plain copy stays', async () => {
  plain.set('old', 'token');
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.stubGlobal('indexedDB', {
    open: () => {
      throw new Error('denied');
    },
  });
  const secrets = await reload();
  await secrets.adoptPlainCopy('old');
  expect(plain.get('old')).toBe('token');
  // The value can still be read, even though it couldn't be moved.
  expect(secrets.readSecretValue('old')).toBe('token');
});

test('a renamed secret is found only by its new name', async () => {
  const secrets = await reload();
  await secrets.keepSecretValue('from', 'value');
  await secrets.moveSecretValue('from', 'to');
  const after = await reload();
  expect([after.readSecretValue('from'), after.readSecretValue('to')]).toEqual([null, 'value']);
});

test('lines for the log contain no secrets', async () => {
  const secrets = await reload();
  // The stored text is `"s3cr\"et-key"`, with quotes and a backslash, but the log line has the
  // bare value. Both forms have to be recognised.
  await secrets.keepSecretValue('setting', JSON.stringify('s3cr"et-key'));
  await secrets.keepSecretValue('token', 'abcdef123');
  expect(secrets.withoutSecrets('s3cr"et-key and abcdef123 failed')).toBe('••• and ••• failed');
});
