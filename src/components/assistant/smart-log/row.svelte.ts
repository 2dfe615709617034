import { FoodAmount } from '@/components/food-search/food-amount.svelte';
import type { Found } from '@/components/food-search/tabs';
import { hasValues, withValues } from './find-food';
import { KINDS } from './kinds';
import type { Match } from './understand';

/** One thing that was said, as the person looks it over. */
export class ReviewRow {
  readonly kind;
  candidates = $state.raw<readonly Found[]>([]);
  /** Nothing was found for it otherwise. */
  food = $state.raw<Found>();
  /** So much of it. */
  chosen = $state.raw() as FoodAmount;
  /** The amount that was said can't be told in the food's own unit. */
  isGuess = $state(false);
  meal = $state(0);

  constructor(
    readonly match: Match,
    meal: number,
  ) {
    this.kind = KINDS[match.item.kind];
    this.candidates = match.candidates;
    this.meal = meal;
    this.#take(match.candidates[0]);
  }

  readonly hasValues = $derived(!!this.food && hasValues(this.food));

  #take(food: Found | undefined): void {
    const { item } = this.match;
    this.food = food;
    this.chosen = new FoodAmount(food ?? { name: item.name, nutrition: {} });
    const amount = food && this.kind.amount?.(food, item);
    if (amount) this.chosen.portion = String(amount);
    this.isGuess = amount === null;
  }

  /** Another one was meant. */
  async swap(food: Found): Promise<void> {
    this.#take(food);
    const whole = await withValues(food);
    if (whole === food) return;
    this.candidates = this.candidates.map((one) => (one === food ? whole : one));
    if (this.food === food) this.#take(whole);
  }
}
