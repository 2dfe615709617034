/*
 * Turns a recorded workout into what a card shows: an icon, a line of duration, distance and
 * energy, a sentence about the heart rate, and a key. Values that are missing become null and drop
 * out of the line. Units, their names and the way numbers are written come from the caller, so
 * nothing here depends on a language.
 */
import { parseDecimal, signedFor, writtenHere } from '../arithmetic';
import { Nutrition } from '../nutrition';
import type { Sentence } from '../text-key';
import type { RecordedWorkout, WorkoutDraft } from '../wire';
import { formatDistanceKm, type ValueText } from './metric-value';

/**
 * The first match wins, so the order matters: "Cross-country run" gets the icon for running
 * because that row comes before the one with "cross". The words are in lower case, as the name is
 * before the test.
 */
const ICONS: [words: RegExp, icon: string][] = [
  [/run/, 'directions_run'],
  [/walk/, 'directions_walk'],
  [/hike/, 'hiking'],
  [/bike|cycl/, 'directions_bike'],
  [/swim/, 'pool'],
  [/yoga/, 'self_improvement'],
  [/weight|strength|elliptical|cross/, 'fitness_center'],
  [/tennis|basketball|soccer/, 'sports_tennis'],
  [/dance/, 'nightlife'],
];
/**
 * A missing name is tested as the empty text, which matches no row and gets the general icon.
 */
export const workoutIcon = (name?: string | null) =>
  ICONS.find(([words]) => words.test(name?.toLowerCase() ?? ''))?.[1] ?? 'exercise';

/** Returns a length such as "1:02:03", or "45:12" if it is below an hour. */
export function formatWorkoutDuration(ms?: number | null): string {
  // Rounding comes before the split, so that 59,600 ms gives "1:00" and not "0:60". A missing
  // length gives "0:00".
  const seconds = Math.round((ms ?? 0) / 1000);
  const hours = Math.floor(seconds / 3600);
  // For 3723 seconds, 62 whole minutes leave 2 after the hour, and 3 seconds remain: "1:02:03".
  const parts = [Math.floor(seconds / 60) % 60, seconds % 60];
  // The leading part is not padded; the ones after it always have two digits.
  return (hours ? [hours, ...parts] : parts)
    .map((part, place) => (place ? String(part).padStart(2, '0') : part))
    .join(':');
}

type Units = Record<'distUnit' | 'energyUnit', string>;

/** Returns a unit's name in the person's language. */
type UnitName = (unit: string, count: number) => string;

/**
 * The count is read back from the written value, so the unit's name agrees with the number shown
 * and not with the unrounded one.
 */
const withUnit = ({ value, unit }: ValueText, nameOf: UnitName) =>
  `${value} ${nameOf(unit, parseDecimal(value))}`;

export function workoutDistance(
  { distance_km }: WorkoutDraft,
  { distUnit }: Units,
  nameOf: UnitName,
  number: (value: number) => string = writtenHere,
) {
  // Only a missing distance is left out. A distance of 0 is still shown, unlike an energy of 0
  // below.
  if (distance_km == null) return null;
  const { value, unit } = formatDistanceKm(distance_km, distUnit);
  return withUnit({ value: signedFor(number, value), unit }, nameOf);
}

/**
 * Value and unit stay apart here; workoutLine joins them.
 */
export function workoutEnergy(
  { calories }: WorkoutDraft,
  { energyUnit }: Units,
  number: (value: number) => string = writtenHere,
) {
  if (!calories) return null;
  const { value, unit } = Nutrition.displayEnergy(calories, energyUnit);
  return { value: number(value), unit };
}

/** Returns a line such as "45:12 · 5.20 km · 320 kcal". */
export function workoutLine(
  workout: WorkoutDraft,
  units: Units,
  nameOf: UnitName,
  number: (value: number) => string = writtenHere,
): string {
  const energy = workoutEnergy(workout, units, number);
  // The duration is never empty, so the line has at least that part even if distance and energy
  // are null.
  return [
    formatWorkoutDuration(workout.duration_ms),
    workoutDistance(workout, units, nameOf, number),
    energy && withUnit(energy, nameOf),
  ]
    .filter(Boolean)
    .join(' · ');
}

/** Returns a line such as "142 avg · 171 peak bpm". */
export function heartLine({ avg_hr, max_hr }: WorkoutDraft): Sentence | null {
  // Without an average there is no sentence, even if a peak is known.
  if (!avg_hr) return null;
  return max_hr
    ? { key: 'wellness_page.workout.heart_peak', values: { average: avg_hr, peak: max_hr } }
    : { key: 'wellness_page.workout.heart', values: { average: avg_hr } };
}

/** Returns a key for a workout. It contains the source, because two sources may use the same id. */
export const workoutKey = ({ source, source_id }: Pick<RecordedWorkout, 'source' | 'source_id'>) =>
  `${source} ${source_id}`;
