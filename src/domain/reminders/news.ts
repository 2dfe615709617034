import { mean, signedFor } from '../arithmetic';
import type { Readings } from '../readings';
import type { DateKey } from '../records';
import type { Voice } from '../text-key';
import type { WorkoutDraft } from '../wire';
import { type DayReadings, knownValues } from '../wellness/figures';
import { formatMetricValue, type WellnessUnits } from '../wellness/metric-value';
import { WELLNESS_METRICS } from '../wellness/metrics';
import { baselineOf } from '../wellness/readiness';
import { pastDay } from '../wellness/day-values';
import { workoutKey, workoutLine } from '../wellness/workouts';
import type { ReminderText } from './rules';

/* Messages that don't depend on the time. They are shown when new data comes in. */

/** The name under which a device claims the alert of a day before it shows it. */
export const BODY_ALERT = 'wellness_alert';
export const workoutClaim = (workout: Pick<WorkoutDraft, 'source' | 'source_id'>) =>
  `workout ${workoutKey(workout)}`;

/** How many of the earlier days need a value. */
const NEEDED = 7;

/**
 * The metrics that can cause an alert. In each row the first metric counts that the day has a value
 * for.
 */
const ALARMING: { metrics: string[]; isOff: (ratio: number) => boolean }[] = [
  { metrics: ['hrv_daily_rmssd'], isOff: (ratio) => ratio <= 0.8 },
  { metrics: ['resting_hr'], isOff: (ratio) => ratio >= 1.1 },
  { metrics: ['sleep_score', 'sleep_duration_min'], isOff: (ratio) => ratio <= 0.8 },
];

/**
 * Warns if a day's measurements are far from those of the thirty days before. Returns null if none
 * is.
 */
export function bodyAlert(
  readings: Readings,
  date: DateKey,
  units: WellnessUnits,
  { say, nameOf, number }: Voice,
): ReminderText | null {
  const [day, before] = [pastDay(readings, date), baselineOf(readings, date)];
  const write = (metric: string, values: DayReadings) => {
    const row = WELLNESS_METRICS.find(({ id }) => id === metric)!;
    const { value, unit } = formatMetricValue(row, values, units, say)!;
    return `${signedFor(number, value)} ${unit && nameOf('units', unit)}`.trim();
  };
  const lines = ALARMING.flatMap(({ metrics, isOff }) => {
    const metric = metrics.find((one) => day[one]! > 0);
    const known = metric ? knownValues(before, metric) : [];
    if (!metric || known.length < NEEDED || !isOff(day[metric]! / mean(known))) return [];
    const { label } = WELLNESS_METRICS.find(({ id }) => id === metric)!;
    const usual = write(metric, { [metric]: mean(known) });
    return say('reminders.alert.line', { metric: say(label), value: write(metric, day), usual });
  });
  return lines.length ? { title: say('reminders.alert.title'), body: lines.join(' · ') } : null;
}

export function workoutMessage(
  workout: WorkoutDraft,
  units: WellnessUnits,
  { say, nameOf, number }: Voice,
): ReminderText {
  const name = workout.activity_name || workout.activity_type;
  return {
    title: name ? `🏅 ${nameOf('activities', name)}` : say('reminders.workout'),
    body: workoutLine(workout, units, (...unit) => nameOf('units', ...unit), number),
  };
}
