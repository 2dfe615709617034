import type { Goals } from '../records';
import type { DayReadings } from './figures';

/**
 * Returns the goals that are reached now and weren't before. Only goals for which more is better
 * count.
 */
export const newlyReached = (goals: Goals, values: DayReadings, before: DayReadings): string[] =>
  Object.entries(goals).flatMap(([metric, { min }]) => {
    const wanted = Number(min);
    const isReached = (value = -Infinity) => value >= wanted;
    return wanted && isReached(values[metric]) && !isReached(before[metric]) ? [metric] : [];
  });
