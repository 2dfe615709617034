import { Nutrition } from '../nutrition';
import type { RecordedWorkout, WorkoutDraft } from '../wire';
import { formatDistanceKm } from './metric-value';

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
export const workoutIcon = (name?: string | null) =>
  ICONS.find(([words]) => words.test(name?.toLowerCase() ?? ''))?.[1] ?? 'exercise';

/** "1:02:03", or "45:12" within the first hour. */
export function formatWorkoutDuration(ms?: number | null): string {
  const seconds = Math.round((ms ?? 0) / 1000);
  const hours = Math.floor(seconds / 3600);
  const parts = [Math.floor(seconds / 60) % 60, seconds % 60];
  return (hours ? [hours, ...parts] : parts)
    .map((part, place) => (place ? String(part).padStart(2, '0') : part))
    .join(':');
}

type Units = Record<'distUnit' | 'energyUnit', string>;

const together = ({ value, unit }: { value: string; unit: string }) => `${value} ${unit}`;

export const workoutDistance = ({ distance_km }: WorkoutDraft, { distUnit }: Units) =>
  distance_km == null ? null : together(formatDistanceKm(distance_km, distUnit));

export function workoutEnergy({ calories }: WorkoutDraft, { energyUnit }: Units) {
  if (!calories) return null;
  const { value, unit } = Nutrition.displayEnergy(calories, energyUnit);
  return { value: value.toLocaleString(), unit };
}

/** "45:12 · 5.20 km · 320 kcal" */
export function workoutLine(workout: WorkoutDraft, units: Units): string {
  const energy = workoutEnergy(workout, units);
  return [
    formatWorkoutDuration(workout.duration_ms),
    workoutDistance(workout, units),
    energy && together(energy),
  ]
    .filter(Boolean)
    .join(' · ');
}

/** "142 avg · 171 peak bpm" */
export const heartLine = ({ avg_hr, max_hr }: WorkoutDraft) =>
  avg_hr ? `${avg_hr} avg${max_hr ? ` · ${max_hr} peak` : ''} bpm` : '';

/** Of a provider; another one may have given the same number. */
export const workoutKey = ({ source, source_id }: Pick<RecordedWorkout, 'source' | 'source_id'>) =>
  `${source} ${source_id}`;
