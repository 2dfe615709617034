import { expect, test } from 'vitest';
import { translate } from '@/i18n';
import { NUTRIMENTS } from './nutrients';

test('screens in English and files call a nutrient the same', () => {
  for (const { label, english } of NUTRIMENTS) expect(translate(label)).toBe(english);
});
