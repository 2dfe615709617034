/*
 * Checks which key and which model remain when another provider is chosen. Both functions only
 * compute, so a row holds the inputs and, last, the expected result.
 */
import { expect, test } from 'vitest';
import { keyAfter, modelAfter } from './models';

const known = { claude: 'sk-a', gemini: 'sk-g' };
// In the first row sk-a equals known.claude and openai has no known key, so '' follows.
test.each([
  ['one that worked leaves the field', 'claude', 'openai', 'sk-a', ''],
  ['and makes room for that of the next', 'claude', 'gemini', 'sk-a', 'sk-g'],
  ['one comes back into an empty field', 'openai', 'claude', '', 'sk-a'],
  ['one that never worked may be meant for the next', 'claude', 'openai', 'sk-o', 'sk-o'],
])('keys: %s', (_, from, to, key, after) => {
  expect(keyAfter(known, from, to, key)).toBe(after);
});

test.each([
  ['openai', 'claude-opus-5', 'gpt-5.6-luna'],
  ['openai', 'gpt-4o', 'gpt-4o'],
  ['claude', '', 'claude-haiku-5-5'],
  ['oai-compat', 'claude-opus-5', 'claude-opus-5'],
])('at %s "%s" becomes "%s"', (provider, model, after) => {
  expect(modelAfter(provider, model)).toBe(after);
});
