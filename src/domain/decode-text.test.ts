import { expect, test } from 'vitest';
import { decodeText } from './decode-text';
import { savedAs } from '../../tests/support/saved-as';

test.each([
  ['windows-1252', 'Müsli;Frühstück', []],
  ['windows-1252', 'Crème brûlée;Œuf dur', ['fr']],
  ['windows-1250', 'Żurek;Twaróg półtłusty', ['en']],
  ['windows-1250', 'Svíčková na smetaně', ['en', 'cs-CZ']],
  ['windows-1251', 'Творог', ['de']],
  ['windows-1253', 'Γιαούρτι;Ψωμί', ['el']],
  ['utf-8', 'Творог', ['ru']],
  ['utf-16le', 'Творог;Müsli', []],
  ['utf-16be', 'Oats', []],
])('%s: %s', (encoding, text, languages) => {
  const table = `Date;Name;Calories\r\n05.03.2026;${text};370,5\r\n`;
  expect(decodeText(savedAs(encoding, table), languages)).toBe(table);
});
