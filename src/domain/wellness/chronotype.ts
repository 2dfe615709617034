import { mean } from '../arithmetic';
import type { Readings } from '../readings';
import type { DateKey } from '../records';
import { joinTime, timeToText } from '../time-text';
import { pastDays } from './whose';

const DAY = 1440;
const HISTORY = 45;
const NEEDED = 5;

interface Type {
  label: string;
  emoji: string;
  desc: string;
}
export type Chronotype =
  | (Type & { midpointMin: number; nights: number })
  | { label: null; nights: number; needed: number };

/** By the hour before which the middle of the night lies. */
const TYPES: [before: number, type: Type][] = [
  [
    2,
    {
      label: 'Early Bird',
      emoji: '🌅',
      desc: 'You naturally wake early and feel most energized in the morning. Your body clock runs ahead of most — mornings are your prime time.',
    },
  ],
  [
    3.5,
    {
      label: 'Morning Type',
      emoji: '☀️',
      desc: 'You do your best work in the first half of the day and tend to wake up feeling refreshed. Most schedules suit you well.',
    },
  ],
  [
    5,
    {
      label: 'Intermediate',
      emoji: '⚖️',
      desc: 'Your body clock is well-aligned with typical schedules — you adapt easily between early mornings and late evenings.',
    },
  ],
  [
    6.5,
    {
      label: 'Evening Type',
      emoji: '🌆',
      desc: 'You come alive in the afternoon and evening. Mornings can be a challenge — your peak energy arrives later in the day.',
    },
  ],
  [
    Infinity,
    {
      label: 'Night Owl',
      emoji: '🦉',
      desc: "Your body clock runs late. You're at your sharpest in the evening and may struggle with early alarms. Late nights feel natural.",
    },
  ],
];

const onClock = (minutes: number) => ((minutes % DAY) + DAY) % DAY;

/** In minutes after midnight. */
export function sleepMidpoint(start: number | undefined, end: number | undefined): number | null {
  if (start === undefined || end === undefined) return null;
  return onClock((start + (end < start ? end + DAY : end)) / 2);
}

/** The mean round the clock: 23:50 and 0:10 lie ten minutes from midnight, not at noon. */
export function meanOnClock(times: readonly number[]): number {
  const angles = times.map((time) => (time / DAY) * 2 * Math.PI);
  const middle = Math.atan2(mean(angles.map(Math.sin)), mean(angles.map(Math.cos)));
  const about = (middle / (2 * Math.PI)) * DAY;
  const distances = times.map((time) => onClock(time - about + DAY / 2) - DAY / 2);
  return onClock(about + mean(distances));
}

/** From 18:00 on a midpoint lies before midnight. */
export function chronotypeOf(midpoint: number): Type {
  const hour = midpoint / 60 - (midpoint >= 18 * 60 ? 24 : 0);
  return TYPES.find(([before]) => hour < before)![1];
}

/** Of the last weeks; null where no night tells when it began and ended. */
export function chronotype(readings: Readings, today: DateKey): Chronotype | null {
  const midpoints = pastDays(readings, today, HISTORY).flatMap(
    (day) => sleepMidpoint(day.sleep_start_min, day.sleep_end_min) ?? [],
  );
  const nights = midpoints.length;
  if (!nights) return null;
  if (nights < NEEDED) return { label: null, nights, needed: NEEDED };
  const midpointMin = Math.round(meanOnClock(midpoints)) % DAY;
  return { ...chronotypeOf(midpointMin), midpointMin, nights };
}

/** "3:45 AM", whatever format the person has chosen. */
export function formatClock12(minutes: number | null | undefined): string {
  if (minutes == null) return '—';
  const all = onClock(Math.round(minutes));
  return timeToText(joinTime(Math.floor(all / 60), all % 60), '12h');
}
