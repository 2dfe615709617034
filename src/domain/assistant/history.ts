/*
 * Draws averages and streaks from the digests of days. Both functions accept the digests in any
 * order and sort what they need, and dates are compared as text, which works because they are
 * written year first. Today is left out of the averages but may extend a streak.
 */
import { bodyStatValue, POUNDS_PER_KG } from '../body-stats';
import { roundTo } from '../arithmetic';
import { addDays } from '../dates';
import { hasContent, type DayDigest } from '../day-digest';
import type { DateKey } from '../records';

type Digests = ReadonlyMap<DateKey, DayDigest>;

/**
 * Expects the days from oldest to newest, and compares the first weight with the last.
 */
function weightChange(days: readonly DayDigest[]) {
  const weighed = days.flatMap(({ date, body }) => {
    const kg = bodyStatValue(body, 'weight') ?? 0;
    return kg > 0 ? [{ date, kg }] : [];
  });
  const [first, last] = [weighed[0], weighed.at(-1)];
  // With a single weighed day both are the same object, so there is no change to report.
  if (!first || first === last) return undefined;
  const change = last!.kg - first.kg;
  return {
    from_date: first.date,
    to_date: last!.date,
    change_kg: roundTo(change, 2),
    change_lbs: roundTo(change * POUNDS_PER_KG, 2),
    direction: change < -0.1 ? 'down' : change > 0.1 ? 'up' : 'stable',
  };
}

/** Returns what was eaten on average on the days before today. Days without food don't count. */
export function averagesOf(digests: Digests, today: DateKey, count: number) {
  // With a count of 7 this is the day a week ago, so the range has seven days without today.
  const first = addDays(today, -count);
  const days = [...digests.values()]
    .filter(({ date, items }) => date >= first && date < today && items)
    .sort((a, b) => (a.date < b.date ? -1 : 1));
  if (!days.length) throw new Error('No diary data found for this period.');
  // A day that lacks the value counts as 0.
  const mean = (value: (day: DayDigest) => number | undefined) =>
    Math.round(days.reduce((sum, day) => sum + (value(day) ?? 0), 0) / days.length);
  const weight_change = weightChange(days);
  return {
    period_days: count,
    days_logged: days.length,
    consistency_pct: Math.round((days.length / count) * 100),
    averages: {
      calories: mean(({ nutrition }) => nutrition.calories),
      protein_g: mean(({ nutrition }) => nutrition.proteins),
      carbs_g: mean(({ nutrition }) => nutrition.carbohydrates),
      fat_g: mean(({ nutrition }) => nutrition.fat),
      water_ml: mean(({ water }) => water),
    },
    ...(weight_change && { weight_change }),
  };
}

/**
 * Returns how many days in a row something was logged. Today doesn't end the streak, because it
 * isn't over.
 */
export function streakOf(digests: Digests, today: DateKey) {
  // A set keeps the order of insertion, so the first and last dates can be read from its ends.
  const logged = new Set(
    [...digests.values()].flatMap((day) => (hasContent(day) ? day.date : [])).sort(),
  );
  const today_logged = logged.has(today);
  const end = today_logged ? today : addDays(today, -1);
  let days = 0;
  while (logged.has(addDays(end, -days))) days += 1;
  const dates = [...logged];
  // Two days that end on 2026-03-04 start one day earlier, hence 1 - days.
  return {
    streak_days: days,
    streak_start: days ? addDays(end, 1 - days) : null,
    streak_end: days ? end : null,
    today_logged,
    total_logged_days_in_history: logged.size,
    earliest_logged_date: dates[0] ?? null,
    latest_logged_date: dates.at(-1) ?? null,
  };
}
