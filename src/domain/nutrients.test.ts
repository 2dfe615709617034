/*
 * Checks that the translated label of each built-in nutrient equals its fixed name for exports.
 */
import { expect, test } from 'vitest';
import { translate } from '@/i18n';
import { NUTRIMENTS } from './nutrients';

test('nutrients have the same names on English screens and in files', () => {
  for (const { label, english } of NUTRIMENTS) expect(translate(label)).toBe(english);
});
