import { settings } from '@/app/settings';
import { readNumber } from '@/domain/arithmetic';
import { QUICK_CALORIES, type QuickCalories } from '@/domain/entry';
import { valueIn } from '@/domain/figure-in-text';
import { Nutrition } from '@/domain/nutrition';
import type { DiaryItem } from '@/domain/records';
import { timeOfDayText } from '@/domain/time-of-day';

const textOf = (value: unknown) => (value ? String(value) : '');

/** An entry of energy, with or without macros, while it is typed. */
export class EnergyDraft {
  name = $state('');
  energy = $state('');
  proteins = $state('');
  carbohydrates = $state('');
  fat = $state('');
  time = $state('');
  /** The energy as the field has shown it. If nobody has changed it, it keeps its decimals. */
  #shown?: string;
  readonly unit = settings.energyUnit.get() === 'kJ' ? 'kJ' : 'kcal';

  constructor(readonly item?: DiaryItem) {
    if (!item) return;
    const { calories, proteins, carbohydrates, fat } = item.nutrition;
    this.name = item.name === QUICK_CALORIES ? '' : item.name;
    this.energy = this.#shown = String(Nutrition.displayEnergy(calories, this.unit).value);
    this.proteins = textOf(proteins);
    this.carbohydrates = textOf(carbohydrates);
    this.fat = textOf(fat);
    this.time = timeOfDayText(item.addedAt);
  }

  /** Returns what was typed, or null if the energy is missing. */
  read(): QuickCalories | null {
    const typed = readNumber(valueIn(this.energy, this.unit === 'kJ' ? 'kilojoules' : 'calories'));
    const inKcal = this.unit === 'kJ' ? Nutrition.kjToKcal(typed) : Math.round(typed);
    const kcal = this.energy === this.#shown ? this.item!.nutrition.calories! : inKcal;
    if (!(Math.round(kcal) > 0)) return null;
    const { name } = this;
    const [proteins, carbohydrates, fat] = [this.proteins, this.carbohydrates, this.fat].map(
      readNumber,
    );
    return { kcal, name, proteins, carbohydrates, fat };
  }
}
