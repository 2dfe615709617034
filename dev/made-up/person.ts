import { DAY } from '@/domain/lengths-of-time';
import type { DateKey } from '@/domain/records';

/**
 * A day of a person who doesn't exist. The providers of watches and scales on the server and the
 * health data of a phone are made from such days. A day depends only on the account and the date,
 * so everything that measures it always finds the same. All times are minutes after the local
 * midnight with which the day began. Those below 0 are on the evening before.
 */
export interface LivedDay {
  /**
   * On some days the watch was left at home, so it measured no heart rate, no night and no workout.
   */
  isWatchWorn: boolean;
  /** From 0, which is healthy, to 1. */
  fever: number;
  /** One for each of the 24 hours. */
  hours: LivedHour[];
  /** The night that ended on this day. */
  night: SleepStretch[];
  workout: Workout | null;
  weighing: Weighing | null;
  body: Body;
}

export interface LivedHour {
  steps: number;
  floors: number;
  /** Burned by moving, on top of what the body takes at rest. */
  activeKcal: number;
  /** Mean beats per minute. */
  heartRate: number;
}
/** A part of a night. The parts follow each other without a gap. */
export interface SleepStretch {
  stage: 'LIGHT' | 'DEEP' | 'REM' | 'AWAKE';
  from: number;
  to: number;
}
export interface Workout {
  name: string;
  type: 'running' | 'strength_training';
  from: number;
  to: number;
  /** Only a run has a distance, and a track. */
  km: number | null;
  steps: number;
  kcal: number;
  heartRate: number;
  maxHeartRate: number;
}
export interface Weighing {
  at: number;
  kg: number;
  fatPercent: number;
}
export interface Body {
  restingHeartRate: number;
  /** RMSSD, in milliseconds. */
  heartRateVariability: number;
  breathsPerMinute: number;
  oxygenPercent: number;
  /** Degrees Celsius. */
  temperature: number;
}

/** The phone's health data belong to the person of this account, the first one of a server. */
export const FIRST_ACCOUNT = 1;
export const KM_PER_STEP = 0.00075;
export const KCAL_AT_REST_PER_HOUR = 70;

/** Returns a number between two others, always the same one for the same account, date and name. */
export function chance(account: number, date: DateKey, name: string, from = 0, to = 1): number {
  let hash = 0x811c9dc5;
  for (const letter of `${account} ${date} ${name}`)
    hash = Math.imul(hash ^ letter.charCodeAt(0), 0x01000193);
  hash = Math.imul(hash ^ (hash >>> 16), 0x85ebca6b);
  hash = Math.imul(hash ^ (hash >>> 13), 0xc2b2ae35);
  return from + (((hash ^ (hash >>> 16)) >>> 0) / 2 ** 32) * (to - from);
}

type Luck = (name: string, from: number, to: number) => number;

const dayNumber = (date: DateKey) => Date.parse(date) / DAY;
/** Monday is 0. The first day of all was a Thursday. */
const weekday = (date: DateKey) => (dayNumber(date) + 3) % 7;

/** Every ninth week begins with a cold. */
const COLD = [0.4, 1, 1, 0.8, 0.5, 0.3, 0.1];
function feverOn(account: number, date: DateKey): number {
  const week = Math.floor((dayNumber(date) + 3) / 7);
  return (week + account) % 9 === 0 ? COLD[weekday(date)]! : 0;
}

const isWeekend = (date: DateKey) => weekday(date) >= 5;

/**
 * Returns a night in cycles of an hour and a half, with deep sleep at first and dreams towards the
 * morning.
 */
function nightBefore(date: DateKey, fever: number, luck: Luck): SleepStretch[] {
  const late = isWeekend(date) ? 80 : 0;
  const end = Math.round(luck('wake', 385, 425) + late + fever * 40);
  const night: SleepStretch[] = [];
  let now = Math.round(luck('bed', -95, -45) + late - fever * 50);
  const sleep = (stage: SleepStretch['stage'], minutes: number) => {
    const to = Math.min(end, now + Math.round(minutes));
    if (to <= now) return;
    night.push({ stage, from: now, to });
    now = to;
  };
  for (let cycle = 0; now < end; cycle++) {
    sleep('LIGHT', luck(`light ${cycle}`, 18, 34));
    sleep('DEEP', luck(`deep ${cycle}`, 26, 38) - cycle * 9);
    sleep('LIGHT', luck(`light again ${cycle}`, 14, 26));
    sleep('REM', luck(`dream ${cycle}`, 8, 14) + cycle * 6);
    sleep('AWAKE', luck(`awake ${cycle}`, -6, 9) + fever * 8);
  }
  return night;
}

function workoutOn(date: DateKey, fever: number, luck: Luck): Workout | null {
  const day = weekday(date);
  const isRun = [1, 3, 6].includes(day);
  if ((!isRun && day !== 4) || fever > 0.2) return null;
  const from = Math.round(day === 6 ? luck('start', 590, 640) : luck('start', 1070, 1110));
  const minutes = Math.round(luck('length', 32, 58));
  const heartRate = Math.round(luck('effort', 142, 156) - (isRun ? 0 : 28));
  return {
    name: isRun ? (day === 6 ? 'Morning Run' : 'Evening Run') : 'Strength Training',
    type: isRun ? 'running' : 'strength_training',
    from,
    to: from + minutes,
    km: isRun ? Math.round((minutes / luck('pace', 5.4, 6.3)) * 100) / 100 : null,
    steps: minutes * (isRun ? 164 : 8),
    kcal: minutes * (isRun ? 11 : 6),
    heartRate,
    maxHeartRate: heartRate + Math.round(luck('peak', 18, 28)),
  };
}

/** Steps of each hour between getting up and going to bed. */
const WORKDAY = [350, 900, 850, 250, 300, 350, 1000, 450, 250, 300, 800, 900, 500, 300, 200, 100];
const WEEKEND = [0, 150, 350, 600, 900, 1100, 700, 500, 900, 1300, 900, 500, 400, 350, 250, 150];
const FIRST_HOUR = 7;

/** Returns how many minutes of an hour are between two times. */
const minutesIn = (hour: number, { from, to }: { from: number; to: number }) =>
  Math.max(0, Math.min(to, hour * 60 + 60) - Math.max(from, hour * 60));

function hoursOf(date: DateKey, day: Omit<LivedDay, 'hours'>, luck: Luck): LivedHour[] {
  const { workout, fever, body } = day;
  const vigour = luck('vigour', 0.7, 1.35) * (1 - 0.7 * fever);
  return Array.from({ length: 24 }, (_, hour) => {
    const usual = (isWeekend(date) ? WEEKEND : WORKDAY)[hour - FIRST_HOUR] ?? 0;
    const walked = Math.round(usual * vigour * luck(`steps ${hour}`, 0.6, 1.4));
    const share = workout ? minutesIn(hour, workout) / (workout.to - workout.from) : 0;
    const trained = share && minutesIn(hour, workout!) / 60;
    const awake = usual ? luck(`heart ${hour}`, 12, 22) + walked / 120 : 3;
    const calm = body.restingHeartRate + awake;
    return {
      steps: walked + Math.round(share * (workout?.steps ?? 0)),
      floors: Math.round(walked / 420),
      activeKcal: Math.round(walked * 0.045 + share * (workout?.kcal ?? 0)),
      heartRate: Math.round(calm + trained * ((workout?.heartRate ?? 0) - calm)),
    };
  });
}

const oneDecimal = (value: number) => Math.round(value * 10) / 10;

/** The person steps on the scale three times a week, after getting up. */
function weighingOn(account: number, date: DateKey, luck: Luck): Weighing | null {
  if (![0, 2, 5].includes(weekday(date))) return null;
  const slowly = Math.sin((dayNumber(date) + account * 40) / 45);
  return {
    at: isWeekend(date) ? 515 : 435,
    kg: oneDecimal(74 + (account % 5) * 3 + slowly * 1.8 + luck('kg', -0.4, 0.4)),
    fatPercent: oneDecimal(21 + (account % 4) + slowly * 1.1 + luck('fat', -0.3, 0.3)),
  };
}

export function livedDay(account: number, date: DateKey): LivedDay {
  const luck: Luck = (name, from, to) => chance(account, date, name, from, to);
  const fever = feverOn(account, date);
  const day = {
    isWatchWorn: luck('watch', 0, 1) > 0.09,
    fever,
    night: nightBefore(date, fever, luck),
    workout: workoutOn(date, fever, luck),
    weighing: weighingOn(account, date, luck),
    body: {
      restingHeartRate: Math.round(54 + (account % 6) + luck('resting', -2, 2) + fever * 11),
      heartRateVariability: oneDecimal(52 + luck('variability', -7, 7) - fever * 20),
      breathsPerMinute: oneDecimal(14.5 + luck('breath', -0.6, 0.6) + fever * 3),
      oxygenPercent: oneDecimal(96.8 + luck('oxygen', -0.7, 0.7) - fever),
      temperature: oneDecimal(36.6 + luck('temperature', -0.2, 0.2) + fever * 2),
    },
  };
  return { ...day, hours: hoursOf(date, day, luck) };
}
