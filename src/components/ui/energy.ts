import { Nutrition } from '@/domain/nutrition';
import { numberText } from '@/i18n/digits';

/** Returns an energy as a whole number in the person's unit, with its digits grouped as on the device. */
export const energyText = (kcal: number, unit: string): string =>
  numberText(Nutrition.displayEnergy(kcal, unit).value);
