import { fromStore } from 'svelte/store';
import { foodOfEntry } from '@/day';
import { TypedPortion } from '@/components/ui/typed-portion.svelte';
import { countedAs, resizeItem } from '@/domain/amount';
import { Nutrition } from '@/domain/nutrition';
import type { Food, Meal, SplitItem } from '@/domain/records';
import { applyTimeOfDay, timeOfDayText } from '@/domain/time-of-day';
import { quantity as quantityText } from '@/i18n/quantity';
import { now } from '@/platform/clock';

const inWords = fromStore(quantityText);

/** The amount that was eaten of an entry, or of an ingredient of a split entry, while it is typed. */
export class EatenAmount extends TypedPortion {
  quantity = $state('');
  time = $state('');
  /** The food in the catalogue, because its own units and density are needed to convert the amount. */
  #food = $state.raw<Food | Meal | null>(null);
  readonly #foodLoaded: Promise<Food | Meal | null>;

  constructor(
    readonly item: SplitItem,
    readonly isIngredient: boolean,
  ) {
    super(item);
    this.quantity = String(item.quantity || 1);
    this.time = timeOfDayText(item.addedAt);
    this.#foodLoaded = foodOfEntry(item);
    void this.#foodLoaded.then((food) => (this.#food = food));
  }

  protected get records() {
    return this.#food ? [this.item, this.#food] : [this.item];
  }

  readonly countedAs = $derived.by(() => countedAs(this.item, this.unit, this.#food));
  readonly #resized = $derived.by(() => resizeItem(this.item, this, this.#food));
  readonly preview = $derived.by(() => Nutrition.calculate({ ...this.item, ...this.#resized }));
  readonly total = $derived(
    inWords.current(this.#resized.portion! * this.#resized.quantity!, this.unit),
  );

  /** Returns the changes that were typed, as the preview shows them. Only another unit needs the food. */
  async read(): Promise<(item: SplitItem) => Partial<SplitItem>> {
    const { portion, unit, quantity, time } = this;
    const food = unit === (this.item.unit || 'g') ? this.#food : await this.#foodLoaded;
    const moment = now();
    return (item) => ({
      ...resizeItem(item, { portion, unit, quantity }, food),
      ...(!this.isIngredient && { addedAt: applyTimeOfDay(item.addedAt, time, moment) }),
    });
  }
}
