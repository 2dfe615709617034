/*
 * Takes the hyphens out of each word for the input, and expects soft hyphens in the same places.
 */
import { expect, test } from 'vitest';
import { hyphenated } from './hyphens';

// The last three have fewer than eight letters, so they stay whole.
test.each([
  'Ein-stel-lun-gen',
  'Erschei-nungs-bild',
  'Authen-ti-fi-zie-rung',
  'Ent-wick-lung',
  'Über-sprin-gen',
  'Geschlecht',
  'täg-li-chen',
  'Mit-tages-sen',
  'Lebens-mit-tel',
  'Sta-tis-tics',
  'Esta-dís-ti-cas',
  'Para-mè-tres',
  'Здо-ро-вье',
  'Нас-тройки',
  'Днев-ник',
  'Protein',
  'Goals',
  'Bottle',
])('%s may be broken there', (word) => {
  expect(hyphenated(word.replaceAll('-', ''))).toBe(word.replaceAll('-', '\u00AD'));
});
