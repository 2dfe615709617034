import { MINUTE } from '../lengths-of-time';
import type { StageSpan } from './night-sessions';
import { byStart } from './night-spans';

/** In minutes, or how often something happened. */
export interface StageAnalysis {
  restlessnessMin: number;
  interruptionsMin: number;
  fullAwakenings: number;
  timeToSoundSleep: number | null;
  soundSleepMin: number | null;
}

/**
 * In minutes. Being awake for less than this is only restless. If less sleep than this follows an
 * awakening, the night ended with it.
 */
const LONG_AWAKE = 5;
const SHORT_FIRST_AWAKE = 10;
const SHORT_LIGHT = 5;

export const minutesOf = ({ start, end }: { start: number; end: number }) => (end - start) / MINUTE;

const KNOWN = ['AWAKE', 'LIGHT', 'DEEP', 'REM'];

/** Puts the stages in order. If two overlap, the later one begins where the earlier one ends. */
export function timeline(stages: readonly StageSpan[]): StageSpan[] {
  let reached = -Infinity;
  const cut = [...stages].sort(byStart).flatMap((stage) => {
    const start = Math.max(stage.start, reached);
    if (stage.end <= start) return [];
    reached = stage.end;
    return [{ ...stage, start }];
  });
  return cut.filter(({ type }) => KNOWN.includes(type));
}

const isLongAwake = (stage: StageSpan) => stage.type === 'AWAKE' && minutesOf(stage) >= LONG_AWAKE;

/** Returns the long awakening with which the night ended, if there is one. */
function finalAwakening(stages: readonly StageSpan[]): StageSpan | undefined {
  const last = stages.findLastIndex(isLongAwake);
  const slept = stages
    .slice(last + 1)
    .filter(({ type }) => type !== 'AWAKE')
    .reduce((sum, stage) => sum + minutesOf(stage), 0);
  return slept < LONG_AWAKE ? stages[last] : undefined;
}

/** Computes the quality of a night from its stages, which are in order. */
export function analyzeSleepStages(stages: readonly StageSpan[]): StageAnalysis {
  const final = finalAwakening(stages);
  let [sound, interrupted, restless, awakenings] = [0, 0, 0, 0];
  let sleepStart: number | undefined;
  let deepStart: number | undefined;
  let hasSlept = false;

  for (const stage of stages) {
    const minutes = minutesOf(stage);
    if (stage.type !== 'AWAKE') {
      hasSlept = true;
      sleepStart ??= stage.start;
      if (stage.type === 'DEEP') deepStart ??= stage.start;
      if (stage.type !== 'LIGHT' || minutes < SHORT_LIGHT) sound += minutes;
    } else if (!isLongAwake(stage)) restless += Math.floor(minutes);
    else if (!hasSlept) {
      // The person is still falling asleep, so this doesn't count as an awakening.
      if (minutes <= SHORT_FIRST_AWAKE) sleepStart ??= stage.start;
    } else if (stage !== final) {
      interrupted += Math.round(minutes);
      awakenings++;
    }
  }

  const isSound = deepStart !== undefined && deepStart > sleepStart!;
  return {
    restlessnessMin: restless,
    interruptionsMin: interrupted,
    fullAwakenings: awakenings,
    timeToSoundSleep: isSound
      ? Math.round(minutesOf({ start: sleepStart!, end: deepStart! }))
      : null,
    soundSleepMin: sound > 0 ? Math.round(sound) : null,
  };
}
