/*
 * Tests the way from raw sessions to the finished metrics of a night, through `sleepNightMetrics`
 * alone. The helpers build sessions from clock times and lengths of stages, so that a case shows
 * only what matters to it. A night belongs to the local date on which it ends, so each test sets
 * `TZ` before it computes anything.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { MINUTE } from '../lengths-of-time';
import { sleepNightMetrics } from './night';
import type { RawSleepSession } from './night-sessions';

// Without this, the time zone of one test would still apply in the next.
afterEach(() => void vi.unstubAllEnvs());

const DATE = '2026-03-05';
/** Returns a time of the night. Times from 18:00 on belong to the evening before. */
const at = (time: string) => `2026-03-0${time >= '18' ? 4 : 5}T${time}:00.000Z`;
/**
 * Adds to the instant and not to the text, so stages can pass midnight: 90 minutes after 23:00 is
 * 00:30 on 5 March.
 */
const later = (time: string, minutes: number) =>
  new Date(Date.parse(at(time)) + minutes * MINUTE).toISOString();

type Stages = [stage: unknown, minutes: number][];
function session(from: string, to: string, origin = 'a', stages: Stages = []): RawSleepSession {
  // The stages follow each other without gaps. `startTime` reads this before `endTime` adds the
  // minutes, so the order of those two properties matters.
  let passed = 0;
  return {
    startTime: at(from),
    endTime: at(to),
    metadata: { dataOrigin: origin },
    stages: stages.map(([stage, minutes]) => ({
      stage,
      startTime: later(from, passed),
      endTime: later(from, (passed += minutes)),
    })),
  };
}
const lengthOf = (...sessions: RawSleepSession[]) => {
  vi.stubEnv('TZ', 'UTC');
  return sleepNightMetrics(sessions, DATE).sleep_duration_min;
};

// Up for 90 minutes is within the three hours of one night, and only the recorded 180 + 210
// minutes count. Up for 210 minutes splits the night, and the longer part wins. The app with
// stages wins with 460 minutes against 480.
test.each<[string, RawSleepSession[], number | undefined]>([
  ['a short time up', [session('23:00', '02:00'), session('03:30', '07:00')], 390],
  ['a long time up', [session('23:00', '02:00'), session('05:30', '07:00')], 180],
  ['a nap', [session('14:00', '14:40'), session('23:00', '07:00')], 480],
  ['yesterday', [session('20:00', '23:00')], undefined],
  ['an end before the start', [session('07:00', '23:00'), { startTime: 'soon' }], undefined],
  [
    'the app with stages',
    [session('23:00', '07:00', 'a'), session('23:10', '06:50', 'b', [['DEEP', 60]])],
    460,
  ],
  ['the app that saw more', [session('23:30', '07:00', 'a'), session('23:00', '07:00', 'b')], 480],
  ['one app twice', [session('23:00', '03:00'), session('02:00', '07:00')], 480],
])('the length of a night: %s', (_, sessions, minutes) => {
  expect(lengthOf(...sessions)).toBe(minutes);
});

test('a night in which the clocks go back is an hour longer', () => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  const night = { startTime: '2026-10-24T23:00:00+02:00', endTime: '2026-10-25T07:00:00+01:00' };
  // From 21:00 to 06:00 in UTC, which is 9 hours, although the clock times are only 8 apart.
  expect(sleepNightMetrics([night], '2026-10-25')).toEqual({ sleep_duration_min: 540 });
  expect(sleepNightMetrics([night], '2026-10-24')).toEqual({});
});

const night = (stages: Stages) => {
  vi.stubEnv('TZ', 'UTC');
  return sleepNightMetrics([session('23:00', '07:00', 'a', stages)], DATE);
};

test('a night’s stages give the right times and interruptions', () => {
  // The numbers are positions in `STAGES`: 4 is light sleep, 6 is REM and 7 is awake.
  const stages: Stages = [
    ['AWAKE_IN_BED', 7],
    ['LIGHT', 20],
    ['SLEEP_STAGE_DEEP', 40],
    [4, 3],
    ['rem', 25],
    [7, 3],
    ['LIGHT', 30],
    ['AWAKE', 12],
    [6, 10],
    ['AWAKE', 15],
    ['STAGE_TYPE_LIGHT', 2],
  ];
  // Deep sleep begins after 7 + 20 minutes. Sound sleep is 40 + 3 + 25 + 10 + 2, as light sleep
  // counts only if it is shorter than 5 minutes. The last 15 minutes awake are no interruption,
  // because only 2 minutes of sleep follow.
  expect(night(stages)).toEqual({
    sleep_duration_min: 480,
    sleep_deep_min: 40,
    sleep_light_min: 55,
    sleep_rem_min: 35,
    sleep_wake_min: 37,
    sleep_restlessness_min: 3,
    sleep_interruptions_min: 12,
    sleep_full_awakenings: 1,
    sleep_time_to_fall_asleep_min: 27,
    sleep_sound_sleep_min: 80,
  });
});

// In the third case, 99 minutes of sleep follow the last awakening, so both count. In the fourth,
// only 3 follow, so the night ended with it.
test.each<[string, Stages, minutes: number, awakenings: number]>([
  [
    'the first after hours of sleep',
    [
      ['LIGHT', 90],
      ['DEEP', 40],
      ['AWAKE', 25],
      ['REM', 60],
    ],
    25,
    1,
  ],
  [
    'before any sleep',
    [
      ['AWAKE', 8],
      ['AWAKE', 20],
      ['LIGHT', 90],
    ],
    0,
    0,
  ],
  [
    'dozing between two',
    [
      ['LIGHT', 60],
      ['AWAKE', 20],
      ['LIGHT', 3],
      ['AWAKE', 6],
      ['REM', 99],
    ],
    26,
    2,
  ],
  [
    'the last',
    [
      ['LIGHT', 60],
      ['AWAKE', 20],
      ['LIGHT', 3],
    ],
    0,
    0,
  ],
])('awake: %s', (_, stages, minutes, awakenings) => {
  expect(night(stages)).toMatchObject({
    sleep_interruptions_min: minutes,
    sleep_full_awakenings: awakenings,
  });
});

test('overlapping stages count once, and none beyond the night', () => {
  vi.stubEnv('TZ', 'UTC');
  const stage = (stage: string, from: string, to: string) => ({
    stage,
    startTime: at(from),
    endTime: at(to),
  });
  const stages = [
    stage('REM', '23:30', '23:50'),
    stage('DEEP', '22:00', '00:00'),
    stage('LIGHT', '23:40', '01:00'),
    stage('OUT_OF_BED', '01:00', '02:00'),
    stage('LIGHT', '01:30', '02:30'),
  ];
  const metrics = sleepNightMetrics([{ ...session('23:00', '07:00'), stages }], DATE);
  // Deep sleep is cut to 23:00–00:00 and covers all of REM. Being out of bed isn't counted but
  // still takes its time until 02:00, which leaves 60 + 30 minutes of light sleep.
  expect(metrics).toMatchObject({ sleep_deep_min: 60, sleep_light_min: 90, sleep_rem_min: 0 });
});
