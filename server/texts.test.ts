import { expect, test } from 'vitest';
import { say } from './texts';

test.each([
  ['de', 'Tagebuch'],
  ['ru', 'Дневник'],
  ['pt', 'Diary'],
  ['constructor', 'Diary'],
])('a text in %s', (language, text) => {
  expect(say(language, 'nav.diary')).toBe(text);
});

test('what a language lacks is said in English, plurals too', () => {
  expect(say('fr', 'sync.pending_web_changes', { count: 1 })).toBe(
    'Offline. 1 change is waiting to go up.',
  );
});
