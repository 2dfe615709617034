import type { Goals } from '../records';
import type { Values } from './figures';

/** The goals that are reached now and were not before: those for which more is better. */
export const newlyReached = (goals: Goals, values: Values, before: Values): string[] =>
  Object.entries(goals).flatMap(([metric, { min }]) => {
    const wanted = Number(min);
    const isReached = (value = -Infinity) => value >= wanted;
    return wanted && isReached(values[metric]) && !isReached(before[metric]) ? [metric] : [];
  });
