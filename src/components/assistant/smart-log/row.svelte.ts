import { FoodAmount } from '@/components/food-search/food-amount.svelte';
import type { Found } from '@/components/food-search/tabs';
import { hasValues, withValues } from './find-food';
import { KINDS } from './kinds';
import type { SaidItem } from './understand';

/** One thing that was said, with its match and its amount, as the person reviews it. */
export class ReviewRow {
  readonly kind;
  candidates = $state.raw<readonly Found[]>([]);
  /** The match, or undefined if nothing was found. */
  food = $state.raw<Found>();
  /** How much of the food was eaten. */
  chosen = $state.raw() as FoodAmount;
  /** Whether the amount is a guess, because what was said can't be converted to the food's unit. */
  isGuess = $state(false);
  /** Whether no amount was said, as in "chicken" and "a biscuit", and nobody knows what one weighs. */
  #isUnsaid = $state(false);
  meal = $state(0);

  constructor(
    readonly match: SaidItem,
    meal: number,
  ) {
    this.kind = KINDS[match.item.kind];
    this.candidates = match.candidates;
    this.meal = meal;
    this.#take(match.candidates[0]);
  }

  readonly hasValues = $derived(!!this.food && hasValues(this.food));
  /** Whether the food's portion stands for an amount that wasn't said. */
  readonly isAssumed = $derived(this.#isUnsaid && !this.chosen.isTyped);

  #take(food: Found | undefined): void {
    const { item } = this.match;
    this.food = food;
    this.chosen = new FoodAmount(food ?? { name: item.name, nutrition: {} });
    const amount = food && this.kind.amount?.(food, item);
    if (amount) this.chosen.fill(String(amount));
    this.#isUnsaid = amount === null && !item.unit && item.quantity === 1;
    this.isGuess = amount === null && !this.#isUnsaid;
  }

  /** Replaces the match by another food. */
  async swap(food: Found): Promise<void> {
    this.#take(food);
    const whole = await withValues(food);
    if (whole === food) return;
    this.candidates = this.candidates.map((one) => (one === food ? whole : one));
    if (this.food === food) this.#take(whole);
  }
}
