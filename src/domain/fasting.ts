import { positiveOr, roundTo } from './arithmetic';
import { dateToText, typedFormat } from './date-text';
import { addDays, localDateStr } from './dates';
import { DAY, DAYS_A_WEEK, HOUR, MINUTE } from './lengths-of-time';
import type { DateKey, Fast } from './records';
import { ageOf, agoText } from './size-and-age';
import type { Say, TextKey } from './text-key';
import { timeOfDayText } from './time-of-day';
import { splitTime, timeToText } from './time-text';
import { USUAL_GOAL } from './wire';

export const FASTING_PRESETS: readonly { label: string; hours: number }[] = [
  { label: '14:10', hours: 14 },
  { label: '16:8', hours: 16 },
  { label: '18:6', hours: 18 },
  { label: '20:4', hours: 20 },
  { label: 'OMAD', hours: 23 },
];

/** In hours. No goal is longer than a week, and no start can be moved back further. */
const MOST = (DAYS_A_WEEK * DAY) / HOUR;
export const isGoal = (hours: number) => hours > 0 && hours <= MOST;

export const isEnded = (fast: Fast) => !!fast.end_at;
export const goalHoursOf = ({ goal_hours }: Pick<Fast, 'goal_hours'>) =>
  positiveOr(USUAL_GOAL, goal_hours);
export const goalMoment = (fast: Fast) =>
  new Date(Date.parse(fast.start_at) + goalHoursOf(fast) * HOUR);

/**
 * Returns how long a fast has lasted, in milliseconds. It is never below 0, even if this device's
 * clock is behind.
 */
export const lengthOf = ({ start_at, end_at }: Fast, now: Date) =>
  Math.max(0, (end_at ? Date.parse(end_at) : now.getTime()) - Date.parse(start_at));
export const hoursOf = (fast: Fast, now: Date) => lengthOf(fast, now) / HOUR;
export const isReached = (fast: Fast, now: Date) => hoursOf(fast, now) >= goalHoursOf(fast);

export const lastEnded = (fasts: readonly Fast[] = []): Fast | undefined =>
  fasts.filter(isEnded).sort((a, b) => b.end_at!.localeCompare(a.end_at!))[0];

/** Returns the day for which a fast counts: the local one on which it ended. */
const dayOf = ({ end_at }: Fast, now: Date) => localDateStr(end_at ? new Date(end_at) : now);

export interface FastingStats {
  count: number;
  avg_hours: number;
  longest_hours: number;
  /** How many days in a row, up to today, have a fast that reached its goal. */
  current_streak: number;
  longest_streak: number;
}

/** Computes the statistics. The running fast counts for today once it has reached its goal. */
export function fastingStats(
  fasts: readonly Fast[],
  running: Fast | null | undefined,
  now: Date,
): FastingStats {
  const ended = fasts.filter(isEnded);
  const hours = ended.map((fast) => hoursOf(fast, now));
  const reached = [...ended, ...(running ? [running] : [])].filter((fast) => isReached(fast, now));
  const streaks = new Map<DateKey, number>();
  for (const day of reached.map((fast) => dayOf(fast, now)).sort())
    streaks.set(day, (streaks.get(addDays(day, -1)) ?? 0) + 1);
  return {
    count: ended.length,
    avg_hours: roundTo(hours.reduce((sum, one) => sum + one, 0) / (ended.length || 1), 1),
    longest_hours: roundTo(Math.max(0, ...hours), 1),
    current_streak: streaks.get(localDateStr(now)) ?? 0,
    longest_streak: Math.max(0, ...streaks.values()),
  };
}

const COLUMNS = 14;

/** Returns the longest fast of each of the last days, and the height of its bar in the chart. */
export function fastingDays(
  fasts: readonly Fast[],
  running: Fast | null | undefined,
  now: Date,
): { date: DateKey; hours: number; percent: number }[] {
  const longest = new Map<DateKey, number>();
  for (const fast of [...fasts.filter(isEnded), ...(running ? [running] : [])]) {
    const day = dayOf(fast, now);
    longest.set(day, Math.max(longest.get(day) ?? 0, hoursOf(fast, now)));
  }
  const today = localDateStr(now);
  const days = Array.from({ length: COLUMNS }, (_, place) => {
    const date = addDays(today, place + 1 - COLUMNS);
    return { date, hours: longest.get(date) ?? 0 };
  });
  const scale = Math.max(USUAL_GOAL, ...days.map(({ hours }) => hours));
  return days.map((day) => ({ ...day, percent: roundTo((day.hours / scale) * 100, 1) }));
}

/** Returns a text such as "16h 5m". */
export function durationText(milliseconds: number, say: Say): string {
  const minutes = Math.max(0, Math.floor(milliseconds / MINUTE));
  return say('duration.hours_minutes', { hours: Math.floor(minutes / 60), minutes: minutes % 60 });
}

/** Returns a text such as "16h 05m", for columns. */
export function alignedDurationText(milliseconds: number, say: Say): string {
  const minutes = Math.round(milliseconds / MINUTE);
  return say('duration.hours_minutes', {
    hours: Math.floor(minutes / 60),
    minutes: String(minutes % 60).padStart(2, '0'),
  });
}

/** Returns how long ago a fast ended, as a text. */
export function endedText(milliseconds: number, say: Say): string {
  const age = ageOf(milliseconds);
  if (milliseconds < 2 * MINUTE) return say('sync.time.just_now');
  return age.unit === 'days' && age.count === 1 ? say('sync.time.yesterday') : agoText(age, say);
}

/** The person's date formats, and the words of their language. */
interface Writing {
  dateFormat: string;
  timeFormat: string;
  say: Say;
  /** "Mar 5" */
  shortDate: (moment: Date) => string;
}

/** Returns a text such as "9:30 PM", "Yesterday 9:30 PM" or "03/05/2026, 9:30 PM". */
export function momentText(
  moment: Date,
  now: Date,
  { dateFormat, timeFormat, say, shortDate }: Writing,
): string {
  const time = timeToText(timeOfDayText(moment.toISOString()), timeFormat);
  const [date, today] = [localDateStr(moment), localDateStr(now)];
  if (date === today) return time;
  if (date === addDays(today, 1)) return say('fasting.tomorrow', { time });
  if (date === addDays(today, -1)) return say('fasting.yesterday', { time });
  const isTyped = typedFormat(dateFormat) === dateFormat;
  return `${isTyped ? dateToText(date, dateFormat) : shortDate(moment)}, ${time}`;
}

/** Returns what is wrong with a corrected start, or null if it is possible. */
export function startProblem(start: Date, now: Date): TextKey | null {
  const ago = now.getTime() - start.getTime();
  if (Number.isNaN(ago)) return 'fasting.errors.no_date';
  if (ago < 0) return 'fasting.errors.in_future';
  return ago > MOST * HOUR ? 'fasting.errors.too_long_ago' : null;
}

export interface FastingSchedule {
  /** The weekdays. Sunday is 0. */
  days: readonly number[];
  time: string;
  /** The last day on which the schedule started a fast, or skipped it. */
  lastFired: DateKey | null;
}

const PATIENCE = 4 * HOUR;

/** Whether a scheduled fast begins now. If it is some hours late, it is skipped for that day. */
export function scheduleSays(
  { days, time, lastFired }: FastingSchedule,
  now: Date,
): 'wait' | 'start' | 'give up' {
  if (lastFired === localDateStr(now) || !days.includes(now.getDay())) return 'wait';
  const due = new Date(now);
  due.setHours(...splitTime(time || '20:00'), 0, 0);
  const late = now.getTime() - due.getTime();
  return late < 0 ? 'wait' : late > PATIENCE ? 'give up' : 'start';
}
