import { readTime } from './time-text';

const TIMES = ['08:00', '12:00', '18:00', '15:00', '10:00', '20:00'];

/**
 * Returns the time at which to remind of a meal: the chosen one, or else a usual one for its place
 * in the day.
 */
export const mealTimeOf = (times: readonly string[], place: number): string =>
  readTime(times[place]) ?? TIMES[place] ?? '12:00';

export const withMealTime = (times: readonly string[], place: number, time: string): string[] =>
  Array.from({ length: Math.max(times.length, place + 1) }, (_, at) =>
    at === place ? time : mealTimeOf(times, at),
  );
