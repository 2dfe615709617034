const TIMES = ['08:00', '12:00', '18:00', '15:00', '10:00', '20:00'];

/** When to be reminded of a meal by its place in the day: as chosen, else when people tend to have it. */
export const mealTimeOf = (times: readonly string[], place: number): string =>
  times[place] ?? TIMES[place] ?? '12:00';

export const withMealTime = (times: readonly string[], place: number, time: string): string[] =>
  Array.from({ length: Math.max(times.length, place + 1) }, (_, at) =>
    at === place ? time : mealTimeOf(times, at),
  );
