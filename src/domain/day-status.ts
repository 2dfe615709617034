import { isOverEating } from './goals';
import type { DateKey } from './records';

export type DayStatus = 'future' | 'none' | 'over' | 'under' | 'on';

/**
 * Compares a day's energy with its goal. Within ten percent the day is on target, and so is anything
 * above a minimum.
 */
export function dayStatus(
  date: DateKey,
  today: DateKey,
  kcal: number,
  goal: number,
  isMin: boolean | undefined,
): DayStatus {
  if (date > today) return 'future';
  if (!kcal) return 'none';
  return isOverEating(kcal, goal, isMin) ? 'over' : kcal < goal * 0.9 ? 'under' : 'on';
}
