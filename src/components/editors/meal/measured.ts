import type { FoodAmount } from '@/components/food-search/food-amount.svelte';

/** What the sheet for amounts is open for: the ingredient at `place`, or new ones without it. */
export interface Measured {
  amounts: readonly FoodAmount[];
  place?: number;
}
