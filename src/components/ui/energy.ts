import { Nutrition } from '@/domain/nutrition';
import { numberText } from '@/i18n/digits.svelte';

/** An energy as a whole number of the person's unit, its digits grouped as the device does it. */
export const energyText = (kcal: number, unit: string): string =>
  numberText(Nutrition.displayEnergy(kcal, unit).value);
