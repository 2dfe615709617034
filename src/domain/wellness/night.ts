import { localDateStr } from '../dates';
import { HOUR } from '../lengths-of-time';
import type { DateKey } from '../records';
import {
  readSessions,
  withoutDoubles,
  type RawSleepSession,
  type SleepSpan,
  type StageType,
} from './night-sessions';
import { coveredTime, endOf, groupSpans } from './night-spans';
import { analyzeSleepStages, minutesOf, timeline } from './night-stages';

/** If somebody is awake for less than this, it is still the same night. */
const NIGHT_GAP = 3 * HOUR;

/** Returns the longest night that ended on a date, in this device's time zone. */
function nightOf(date: DateKey, sessions: readonly SleepSpan[]): SleepSpan[] | undefined {
  const nights = groupSpans(sessions, NIGHT_GAP).filter(
    (night) => localDateStr(new Date(endOf(night))) === date,
  );
  const [longest] = nights.sort((a, b) => coveredTime(b) - coveredTime(a) || endOf(b) - endOf(a));
  return longest;
}

/** Returns the metrics of the night that ended on a date. Empty if there was none. */
export function sleepNightMetrics(
  sessions: readonly RawSleepSession[],
  date: DateKey,
): Record<string, number> {
  const night = nightOf(date, withoutDoubles(readSessions(sessions)));
  if (!night) return {};
  const sleep_duration_min = Math.round(minutesOf({ start: 0, end: coveredTime(night) }));
  const stages = timeline(night.flatMap((session) => session.stages));
  if (!stages.length) return { sleep_duration_min };

  const total = (type: StageType) =>
    Math.round(
      stages.filter((one) => one.type === type).reduce((sum, one) => sum + minutesOf(one), 0),
    );
  const { timeToSoundSleep, soundSleepMin, ...analysis } = analyzeSleepStages(stages);
  return {
    sleep_duration_min,
    sleep_deep_min: total('DEEP'),
    sleep_light_min: total('LIGHT'),
    sleep_rem_min: total('REM'),
    sleep_wake_min: total('AWAKE'),
    sleep_restlessness_min: analysis.restlessnessMin,
    sleep_interruptions_min: analysis.interruptionsMin,
    sleep_full_awakenings: analysis.fullAwakenings,
    ...(timeToSoundSleep !== null && { sleep_time_to_fall_asleep_min: timeToSoundSleep }),
    ...(soundSleepMin !== null && { sleep_sound_sleep_min: soundSleepMin }),
  };
}
