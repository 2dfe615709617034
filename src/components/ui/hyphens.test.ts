import { expect, test } from 'vitest';
import { hyphenated } from './hyphens';

test.each([
  'Eins-tel-lun-gen',
  'Lebens-mit-tel',
  'Sta-tis-tics',
  'Esta-dís-ti-cas',
  'Para-mè-tres',
  'Здо-ро-вье',
  'Нас-тройки',
  'Goals',
])('%s may be broken there', (word) => {
  expect(hyphenated(word.replaceAll('-', ''))).toBe(word.replaceAll('-', '\u00AD'));
});
