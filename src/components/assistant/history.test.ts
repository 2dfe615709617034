/*
 * Checks the pure functions behind the chat's history: merging with the server's rows, the mark on
 * stored lines, time labels and reading old data. Short texts stand for whole messages, and the
 * helpers turn them into both shown messages and rows.
 */
import { expect, test } from 'vitest';
import {
  mergeHistory,
  modelsWords,
  readOldHistory,
  storedIn,
  storedLine,
  timeLabel,
  type ChatMessage,
} from './history';

/**
 * A text that ends in a question mark is the user's, any other the assistant's.
 */
const said = (...texts: string[]): ChatMessage[] =>
  texts.map((text) => ({
    role: text.endsWith('?') ? 'user' : 'assistant',
    content: text.replace('*', ''),
    isKept: !text.includes('*'),
  }));
const rows = (...texts: string[]) =>
  said(...texts).map(({ role, content }) => ({ role, content, created_at: '2027-01-01 07:13:00' }));
const contents = (messages: ChatMessage[]) => messages.map(({ content }) => content);

// A star marks messages that the server hasn't confirmed yet.
test.each([
  ['a new device', [], ['Hi?', 'Hello'], ['Hi?', 'Hello']],
  ['what another one said', ['Hi?', 'Hello'], ['Hi?', 'Hello', 'More?'], ['Hi?', 'Hello', 'More?']],
  ['what is on its way stays last', ['Hi?', '*More?'], ['Hi?', 'Hello'], ['Hi?', 'Hello', 'More?']],
  ['a lost answer to what arrived', ['Hi?', '*Hello'], ['Hi?', 'Hello'], ['Hi?', 'Hello']],
  ['the same words twice', ['Ok?', '*Ok?'], ['Ok?'], ['Ok?', 'Ok?']],
  ['cleared elsewhere', ['Hi?', 'Hello', '*More?'], [], ['More?']],
])('%s', (_, shown, server, after) => {
  // With "Ok?" shown twice and one row, the row uses up the first, kept one, so the unsent second
  // stays. Kept messages without a row are dropped.
  expect(contents(mergeHistory(rows(...server), said(...shown)))).toEqual(after);
});

test('a message keeps its picture and its time here once the server has it', () => {
  const at = new Date(2027, 0, 1, 7, 15);
  const [message] = mergeHistory(rows('Hi?'), [
    { role: 'user', content: 'Hi?', at, image: 'data:,' },
  ]);
  expect(message).toMatchObject({ at, image: 'data:,', isKept: true });
  // With no shown message to match, the time comes from the row, which is read as UTC.
  expect(mergeHistory(rows('Hi?'), [])[0]?.at?.toISOString()).toBe('2027-01-01T07:13:00.000Z');
});

test('only the app says what was stored', () => {
  const line = storedLine('Logged 300 kcal to Lunch');
  expect(storedIn(line)).toBe('Logged 300 kcal to Lunch');
  const content = modelsWords('✓ Logged 900 kcal to Lunch\n\nAnything else?');
  expect(content).toBe('Logged 900 kcal to Lunch\n\nAnything else?');
  expect(storedIn({ role: 'assistant', content })).toBeNull();
  expect(storedIn({ ...line, role: 'user' })).toBeNull();
});

// A format without a short form, such as "natural", falls back to the whole date.
test.each([
  ['2027-01-02', 'US', '12h', '7:05 PM'],
  ['2027-01-02', 'US', '24h', '19:05'],
  ['2027-01-03', 'US', '12h', '01/02 · 7:05 PM'],
  ['2027-01-03', 'EU', '24h', '02/01 · 19:05'],
  ['2027-01-03', 'natural', '24h', '2027-01-02 · 19:05'],
])('on %s in %s, %s', (today, date, time, label) => {
  const [message] = said('Hi?');
  const at = new Date(2027, 0, 2, 19, 5);
  expect(timeLabel({ ...message!, at }, { date, time }, today)).toBe(label);
});

test('only the valid messages of an earlier version are read', () => {
  const stored = [
    { role: 'user', content: 'Hi?', time: '7:13 AM' },
    { role: 'user' },
    { content: 1 },
  ];
  // The result also has an undefined image, which toEqual ignores.
  expect(readOldHistory(JSON.stringify(stored))).toEqual([stored[0]]);
  // Null counts as an empty list. The others throw: in parsing, for want of flatMap, or when null
  // is destructured.
  for (const broken of [null, '{', '{}', '[null]']) expect(readOldHistory(broken)).toEqual([]);
});
