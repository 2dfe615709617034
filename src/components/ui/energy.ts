import { Nutrition } from '@/domain/nutrition';
import { groupDigits } from './digits.svelte';

/** An energy as a whole number of the person's unit, its digits grouped as the device does it. */
export const energyText = (kcal: number, unit: string): string =>
  groupDigits(Nutrition.displayEnergy(kcal, unit).value);
