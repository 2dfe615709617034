import { mean } from '../arithmetic';
import { DAY, MINUTE } from '../lengths-of-time';
import type { Readings } from '../readings';
import type { DateKey } from '../records';
import type { TextKey } from '../text-key';
import { joinTime, timeToText } from '../time-text';
import { pastDays } from './day-values';

const MINUTES_A_DAY = DAY / MINUTE;
/**
 * How many days the chronotype looks back. No other card of the wellness screen needs more, so the
 * screen reads as many.
 */
export const DAYS_LOOKED_BACK = 45;
const NEEDED = 5;

interface Type {
  label: TextKey;
  emoji: string;
  desc: TextKey;
}
export type Chronotype =
  | (Type & { midpointMin: number; nights: number })
  | { label: null; nights: number; needed: number };

/** The chronotypes. The middle of the person's sleep is before the given hour. */
const TYPES: [before: number, type: Type][] = [
  [
    2,
    {
      label: 'wellness_page.chronotype.early_bird',
      emoji: '🌅',
      desc: 'wellness_page.chronotype.early_bird_desc',
    },
  ],
  [
    3.5,
    {
      label: 'wellness_page.chronotype.morning',
      emoji: '☀️',
      desc: 'wellness_page.chronotype.morning_desc',
    },
  ],
  [
    5,
    {
      label: 'wellness_page.chronotype.intermediate',
      emoji: '⚖️',
      desc: 'wellness_page.chronotype.intermediate_desc',
    },
  ],
  [
    6.5,
    {
      label: 'wellness_page.chronotype.evening',
      emoji: '🌆',
      desc: 'wellness_page.chronotype.evening_desc',
    },
  ],
  [
    Infinity,
    {
      label: 'wellness_page.chronotype.night_owl',
      emoji: '🦉',
      desc: 'wellness_page.chronotype.night_owl_desc',
    },
  ],
];

const onClock = (minutes: number) => ((minutes % MINUTES_A_DAY) + MINUTES_A_DAY) % MINUTES_A_DAY;

/** Returns the middle of the night in minutes after midnight, or null. */
export function sleepMidpoint(start: number | undefined, end: number | undefined): number | null {
  if (start === undefined || end === undefined) return null;
  return onClock((start + (end < start ? end + MINUTES_A_DAY : end)) / 2);
}

/** Returns the average of times of day. The average of 23:50 and 0:10 is midnight, not noon. */
function meanOnClock(times: readonly number[]): number {
  const angles = times.map((time) => (time / MINUTES_A_DAY) * 2 * Math.PI);
  const middle = Math.atan2(mean(angles.map(Math.sin)), mean(angles.map(Math.cos)));
  const about = (middle / (2 * Math.PI)) * MINUTES_A_DAY;
  const distances = times.map(
    (time) => onClock(time - about + MINUTES_A_DAY / 2) - MINUTES_A_DAY / 2,
  );
  return onClock(about + mean(distances));
}

/**
 * Returns the chronotype for the middle of somebody's sleep. A time after 18:00 belongs to the
 * evening before.
 */
export function chronotypeOf(midpoint: number): Type {
  const hour = midpoint / 60 - (midpoint >= 18 * 60 ? 24 : 0);
  return TYPES.find(([before]) => hour < before)![1];
}

/**
 * Returns the chronotype from the sleep of the last weeks, or null if no night has a start and an
 * end.
 */
export function chronotype(readings: Readings, today: DateKey): Chronotype | null {
  const midpoints = pastDays(readings, today, DAYS_LOOKED_BACK).flatMap(
    (day) => sleepMidpoint(day.sleep_start_min, day.sleep_end_min) ?? [],
  );
  const nights = midpoints.length;
  if (!nights) return null;
  if (nights < NEEDED) return { label: null, nights, needed: NEEDED };
  const midpointMin = Math.round(meanOnClock(midpoints)) % MINUTES_A_DAY;
  return { ...chronotypeOf(midpointMin), midpointMin, nights };
}

/** Returns a time such as "3:45 AM" or "03:45", as the person has chosen. */
export function clockText(minutes: number | null | undefined, format: string): string {
  if (minutes == null) return '—';
  const all = onClock(Math.round(minutes));
  return timeToText(joinTime(Math.floor(all / 60), all % 60), format);
}
