import { settings } from '@/app/settings';
import { readNumber } from '@/domain/arithmetic';
import { QUICK_CALORIES, type QuickCalories } from '@/domain/entry';
import { Nutrition } from '@/domain/nutrition';
import type { DiaryItem } from '@/domain/records';
import { timeOfDayText } from '@/domain/time-of-day';

const textOf = (value: unknown) => (value ? String(value) : '');

/** Plain energy, with or without macros: a new entry or one to change. */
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
