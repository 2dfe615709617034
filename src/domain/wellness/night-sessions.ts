import { coveredTime, groupSpans, type Span } from './night-spans';

/** A night in the phone's health data, written by any app. */
export interface RawSleepSession {
  startTime?: string;
  endTime?: string;
  stages?: readonly { startTime?: string; endTime?: string; stage?: unknown }[] | null;
  metadata?: { id?: string; dataOrigin?: string } | null;
}

/** The stages by the number under which they are stored. The last one means awake in bed. */
const STAGES = [
  'UNKNOWN',
  'AWAKE',
  'SLEEPING',
  'OUT_OF_BED',
  'LIGHT',
  'DEEP',
  'REM',
  'AWAKE',
] as const;
export type StageType = (typeof STAGES)[number];

export interface StageSpan extends Span {
  type: StageType;
}
export interface SleepSpan extends Span {
  id: string;
  /** The app that has recorded it. */
  origin: string;
  stages: StageSpan[];
}

function stageType(stage: unknown): StageType {
  if (typeof stage === 'number') return STAGES[stage] ?? 'UNKNOWN';
  const name = String(stage ?? '')
    .trim()
    .toUpperCase()
    .replace(/^SLEEP_STAGE_/, '')
    .replace(/^STAGE_TYPE_/, '');
  return name === 'AWAKE_IN_BED' ? 'AWAKE' : (STAGES.find((one) => one === name) ?? 'UNKNOWN');
}

const timeOf = (text: string | undefined) => Date.parse(text ?? '');

/**
 * Reads the recorded nights. Those that can't be read, or end before they start, are left out.
 * Stages are cut at the end of their night.
 */
export function readSessions(sessions: readonly RawSleepSession[]): SleepSpan[] {
  return sessions.flatMap(({ startTime, endTime, stages, metadata }) => {
    const [start, end] = [timeOf(startTime), timeOf(endTime)];
    if (!(end > start)) return [];
    const within = (stages ?? []).map((one) => ({
      type: stageType(one.stage),
      start: Math.max(timeOf(one.startTime), start),
      end: Math.min(timeOf(one.endTime), end),
    }));
    const { id = '', dataOrigin: origin = '' } = metadata ?? {};
    return [{ id, origin, start, end, stages: within.filter((one) => one.end > one.start) }];
  });
}

/**
 * Chooses one app's recordings: the one with stages, or else the one that has recorded more of the
 * night, or else the first by name.
 */
function bestApp(sessions: readonly SleepSpan[]): SleepSpan[] {
  const apps = [...new Set(sessions.map(({ origin }) => origin))].sort().map((origin) => {
    const own = sessions.filter((one) => one.origin === origin);
    const isStaged = own.some(({ stages }) => stages.length);
    return { own, rank: [Number(isStaged), coveredTime(own)] as const };
  });
  apps.sort(({ rank: a }, { rank: b }) => b[0] - a[0] || b[1] - a[1]);
  return apps[0]!.own;
}

/** If several apps have recorded the same hours, only one of them counts. */
export const withoutDoubles = (sessions: readonly SleepSpan[]) =>
  groupSpans(sessions).flatMap(bestApp);
