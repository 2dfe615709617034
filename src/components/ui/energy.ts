import { Nutrition } from '@/domain/nutrition';

/**
 * An energy as a whole number of the person's unit, its digits grouped as in the English texts around
 * it. The browser could do that, but its first answer takes a slow phone a fifth of a second.
 */
export const energyText = (kcal: number, unit: string): string =>
  String(Nutrition.displayEnergy(kcal, unit).value).replace(/\B(?=(\d{3})+$)/g, ',');
