import { derived } from 'svelte/store';
import { roundTo } from '@/domain/arithmetic';
import { spaceBefore } from '@/domain/units';
import { numberText } from './digits';
import { locale, named } from './index';

const NO_BREAK = '\u00a0';

/**
 * `$quantity(2, 'slice')` returns an amount as people read it, with the name of the unit in the
 * language in effect. English writes "100g", and all other languages "100 g". Only the percent sign
 * has no space in Russian either.
 */
export const quantity = derived([named, locale], ([$named, $locale]) => {
  return (amount: number, unit?: string | null) => {
    const measured = unit || 'g';
    const isClose = $locale === 'en' || (measured === '%' && $locale === 'ru');
    const space = isClose ? spaceBefore(measured) : NO_BREAK;
    const decimals = amount < 10 ? 2 : 1;
    const unitName = $named('units', measured, roundTo(amount, decimals));
    return numberText(amount, decimals) + space + unitName;
  };
});
