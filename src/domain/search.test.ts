/*
 * Checks folding of case, accents and special letters, and that null becomes empty.
 */
import { expect, it } from 'vitest';
import { foldSearchText } from './search';

it.each([
  ['Crème Brûlée', 'creme brulee'],
  ['Straße', 'strasse'],
  ['Smørrebrød', 'smorrebrod'],
  [null, ''],
])('%s is found as "%s"', (text, folded) => expect(foldSearchText(text)).toBe(folded));
