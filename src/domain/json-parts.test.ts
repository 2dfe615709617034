/*
 * Joins the parts from `jsonParts` and compares them with the text that `JSON.stringify` writes.
 */
import { expect, test } from 'vitest';
import { jsonParts } from './json-parts';

/**
 * Makes three parts, of 200, 200 and 50 rows.
 */
const days = Array.from({ length: 450 }, (_, at) => ({ at, items: [{ note: 'two\nlines' }] }));

test.each([[days], [[]], [{}], [{ days, empty: [], settings: { names: ['a'] }, at: 'now' }]])(
  'the parts are the whole, as it is written at once',
  (value) => expect([...jsonParts(value)].join('')).toBe(JSON.stringify(value, null, 2)),
);
