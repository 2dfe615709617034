import type { FoodAmount } from '@/components/food-search/food-amount.svelte';

/** What is on the scales: the ingredient at that place, else what is being added. */
export interface Measured {
  amounts: readonly FoodAmount[];
  place?: number;
}
