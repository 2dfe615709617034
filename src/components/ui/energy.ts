import { Nutrition } from '@/domain/nutrition';

/** An energy as a whole number of the person's unit, its digits grouped as their language does. */
export function energyText(kcal: number, unit: string): string {
  const { value } = Nutrition.displayEnergy(kcal, unit);
  // A browser takes its time over the first question about a language: small numbers need not wait for it.
  return Math.abs(value) < 1000 ? String(value) : value.toLocaleString();
}
