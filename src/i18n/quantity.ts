import { derived } from 'svelte/store';
import { formatQuantity } from '@/domain/units';
import { numberText } from './digits.svelte';
import { named } from './index';

/** `$quantity(2, 'slice')`: an amount as people read it, with the unit's name in the language in effect. */
export const quantity = derived(
  named,
  ($named) => (amount: number, unit?: string | null) =>
    formatQuantity(numberText(amount, amount < 10 ? 2 : 1), unit, (one) => $named('units', one)),
);
