import type { FoodAmount } from '@/components/food-search/food-amount.svelte';

/**
 * The amounts that the sheet shows: of the ingredient at `place`, or of new ones if there is no
 * `place`.
 */
export interface Measured {
  amounts: readonly FoodAmount[];
  place?: number;
}
