import { fromStore } from 'svelte/store';
import { TypedPortion } from '@/components/ui/typed-portion.svelte';
import { countedAs, resizeItem } from '@/domain/amount';
import { Nutrition } from '@/domain/nutrition';
import { quantity as quantityText } from '@/i18n/quantity';
import type { Found } from './tabs';

const inWords = fromStore(quantityText);

/** The amount of a food while it is typed. */
export class FoodAmount extends TypedPortion {
  quantity = $state('1');
  /** What says how much a spoon or a slice is. An ingredient knows less of it than its food. */
  whole = $state.raw<Found>();

  constructor(readonly food: Found) {
    super(food);
  }
  protected get records() {
    return [this.food];
  }

  readonly countedAs = $derived.by(() => countedAs(this.food, this.unit, this.whole ?? this.food));
  /**
   * The food with the typed amount. If a number isn't above 0, the food's own portion or one
   * serving counts.
   */
  readonly entry = $derived.by(() => {
    const { food, whole = food } = this;
    const { portion, unit, quantity, nutrition } = resizeItem(food, this, whole);
    return { ...food, portion: portion!, unit, quantity: quantity!, nutrition: nutrition! };
  });
  readonly preview = $derived.by(() => Nutrition.calculate(this.entry));
  readonly total = $derived.by(() => {
    const { portion, quantity, unit } = this.entry;
    return inWords.current(portion * quantity, unit);
  });
}
