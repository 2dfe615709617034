import { derived } from 'svelte/store';
import { formatQuantity } from '@/domain/units';
import { named } from './index';

/** `$quantity(2, 'slice')`: an amount as people read it, with the unit's name in the language in effect. */
export const quantity = derived(
  named,
  ($named) => (amount: number, unit?: string | null) =>
    formatQuantity(amount, unit, (one) => $named('units', one)),
);
