/*
 * Checks the sentences that the server writes itself, first through `say` and then in the refusals
 * of a running server.
 */
import { expect, onTestFinished, test } from 'vitest';
import { serve } from '../tests/support/serve';
import { openDatabase } from './database';
import { say } from './texts';

// Portuguese has no catalog. "constructor" is a name that every plain object inherits, so a lookup
// without Object.hasOwn would find something there.
test.each([
  ['de', 'Tagebuch'],
  ['ru', 'Дневник'],
  ['pt', 'Diary'],
  ['constructor', 'Diary'],
])('a text in %s', (language, text) => {
  expect(say(language, 'nav.diary')).toBe(text);
});

test('a text that a language lacks is in English, with the right plural', () => {
  expect(say('fr', 'sync.pending_web_changes', { count: 1 })).toBe(
    'Offline. 1 change is waiting to go up.',
  );
});

test('a refusal has its sentence, and the key and values that it is made of', async () => {
  const server = await serve('');
  onTestFinished(server.stop);
  const answer = await server.anybody.send('PUT', '/settings/bulk', { settings: 'none' });
  expect(await answer.json()).toEqual({
    error: '"settings" must be an object.',
    code: 'server.must_be_object',
    values: { name: 'settings' },
  });
});

test('a full disk has its own sentence, because only the server’s owner can free it', async () => {
  const server = await serve('');
  onTestFinished(server.stop);
  const database = openDatabase(server.folder);
  // A trigger stays in the file, so the server's own connection meets it after this one is closed.
  // It fails with SQLite's words for a full disk, but without the matching error code.
  database.exec(
    "CREATE TRIGGER full BEFORE INSERT ON foods BEGIN SELECT RAISE(FAIL, 'database or disk is full'); END",
  );
  database.close();
  const answer = await server.anybody.send('POST', '/foods', { name: 'Bread' });
  expect(answer.status).toBe(500);
  expect(await answer.json()).toMatchObject({ code: 'server.disk_full' });
});
