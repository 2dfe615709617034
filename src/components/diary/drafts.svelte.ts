import { settings } from '@/app/settings';
import { foodOfEntry } from '@/day';
import { resizeItem } from '@/domain/amount';
import { readNumber, roundTo } from '@/domain/arithmetic';
import type { IngredientRef } from '@/domain/day';
import { QUICK_CALORIES, type QuickCalories } from '@/domain/entry';
import { Nutrition } from '@/domain/nutrition';
import type { DateKey, DiaryItem, Food, SplitItem } from '@/domain/records';
import { applyTimeOfDay, timeOfDayText } from '@/domain/time-of-day';
import { now } from '@/platform/clock';

/*
 * What is typed in a sheet. It outlives the sheet until it is saved, and knows the day that it is
 * meant for: the diary may have moved on.
 */

const textOf = (value: unknown) => (value ? String(value) : '');

/** How much was eaten of something: an entry, or an ingredient of a split one. */
export class AmountDraft {
  portion = $state('');
  unit = $state('');
  quantity = $state('');
  time = $state('');
  /** Its catalogue record, whose own units and density count. */
  #food = $state.raw<Food | null>(null);
  readonly #foodLoaded: Promise<Food | null>;

  constructor(
    readonly date: DateKey,
    readonly item: DiaryItem | SplitItem,
    readonly ingredient?: IngredientRef,
  ) {
    this.portion = String(item.portion || 100);
    this.unit = item.unit || 'g';
    this.quantity = String(item.quantity || 1);
    this.time = timeOfDayText(item.addedAt);
    this.#foodLoaded = foodOfEntry(item);
    void this.#foodLoaded.then((food) => (this.#food = food));
  }

  readonly #resized = $derived.by(() => resizeItem(this.item, this, this.#food));
  readonly preview = $derived.by(() => Nutrition.calculate({ ...this.item, ...this.#resized }));
  readonly total = $derived(
    `${roundTo(this.#resized.portion! * this.#resized.quantity!, 1)}${this.unit}`,
  );

  /** Waits for the food only where the result depends on it. */
  async read(): Promise<(item: SplitItem) => Partial<SplitItem>> {
    const { portion, unit, quantity, time } = this;
    const food = unit === (this.item.unit || 'g') ? null : await this.#foodLoaded;
    const moment = now();
    return (item) => ({
      ...resizeItem(item, { portion, unit, quantity }, food),
      ...(!this.ingredient && { addedAt: applyTimeOfDay(item.addedAt, time, moment) }),
    });
  }
}

/** Plain energy, with or without macros: a new entry or one to change. */
export class EnergyDraft {
  name = $state('');
  energy = $state('');
  proteins = $state('');
  carbohydrates = $state('');
  fat = $state('');
  time = $state('');
  readonly unit = settings.energyUnit.get() === 'kJ' ? 'kJ' : 'kcal';

  constructor(
    readonly date: DateKey,
    readonly meal: number,
    readonly item?: DiaryItem,
  ) {
    if (!item) return;
    const { calories, proteins, carbohydrates, fat } = item.nutrition;
    this.name = item.name === QUICK_CALORIES ? '' : item.name;
    this.energy = String(Nutrition.displayEnergy(Math.round(calories ?? 0), this.unit).value);
    this.proteins = textOf(proteins);
    this.carbohydrates = textOf(carbohydrates);
    this.fat = textOf(fat);
    this.time = timeOfDayText(item.addedAt);
  }

  /** What was typed, or null without an energy. */
  read(): QuickCalories | null {
    const typed = readNumber(this.energy);
    const kcal = Math.round(this.unit === 'kJ' ? Nutrition.kjToKcal(typed) : typed);
    if (!(kcal > 0)) return null;
    const { name } = this;
    const [proteins, carbohydrates, fat] = [this.proteins, this.carbohydrates, this.fat].map(
      readNumber,
    );
    return { kcal, name, proteins, carbohydrates, fat };
  }
}
