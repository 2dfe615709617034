import { settings } from '@/app/settings';
import { readNumber } from '@/domain/arithmetic';
import { QUICK_CALORIES, type QuickCalories } from '@/domain/entry';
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
  readonly unit = settings.energyUnit.get() === 'kJ' ? 'kJ' : 'kcal';

  constructor(readonly item?: DiaryItem) {
    if (!item) return;
    const { calories, proteins, carbohydrates, fat } = item.nutrition;
    this.name = item.name === QUICK_CALORIES ? '' : item.name;
    this.energy = String(Nutrition.displayEnergy(Math.round(calories ?? 0), this.unit).value);
    this.proteins = textOf(proteins);
    this.carbohydrates = textOf(carbohydrates);
    this.fat = textOf(fat);
    this.time = timeOfDayText(item.addedAt);
  }

  /** Returns what was typed, or null if the energy is missing. */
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
