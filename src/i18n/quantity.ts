import { derived } from 'svelte/store';
import { spaceBefore } from '@/domain/units';
import { numberText } from './digits.svelte';
import { locale, named } from './index';

const NO_BREAK = '\u00a0';

/**
 * `$quantity(2, 'slice')`: an amount as people read it, with the unit's name in the language in effect. All
 * languages but English keep even the shortest units apart: "100g", "100 g". Russian writes "22%".
 */
export const quantity = derived([named, locale], ([$named, $locale]) => {
  return (amount: number, unit?: string | null) => {
    const measured = unit || 'g';
    const isClose = $locale === 'en' || (measured === '%' && $locale === 'ru');
    const space = isClose ? spaceBefore(measured) : NO_BREAK;
    return numberText(amount, amount < 10 ? 2 : 1) + space + $named('units', measured, amount);
  };
});
