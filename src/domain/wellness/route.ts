import type { RecordedWorkout, RoutePoint } from '../wire';
import { jsonValue } from '../wire/json';

/** The bands of the heart rate, in beats per minute. */
export const HEART_BANDS = [
  { band: 'easy', label: '<130', holds: (hr: number) => hr < 130 },
  { band: 'steady', label: '130–150', holds: (hr: number) => hr < 150 },
  { band: 'hard', label: '150–170', holds: (hr: number) => hr <= 170 },
  { band: 'top', label: '>170', holds: () => true },
] as const;
type Band = (typeof HEART_BANDS)[number]['band'];

/** A part of the route in one band of the heart rate. The band is null if none was measured. */
export interface Stretch {
  band: Band | null;
  points: RoutePoint[];
}

const isPoint = (point: Partial<RoutePoint> | null): point is RoutePoint =>
  Number.isFinite(point?.lat) && Number.isFinite(point?.lng);

/** Returns the route that is stored with a workout. Empty if there is none. */
export function routeIn({ gps_data }: Pick<RecordedWorkout, 'gps_data'>): RoutePoint[] {
  const stored = jsonValue(gps_data);
  return Array.isArray(stored) ? stored.filter(isPoint) : [];
}

const bandOf = ({ hr }: RoutePoint): Band | null =>
  hr ? HEART_BANDS.find(({ holds }) => holds(hr))!.band : null;

/** Splits the route into parts with the same band. Each begins where the last one ended. */
export function stretchesOf(route: readonly RoutePoint[]): Stretch[] {
  const stretches: Stretch[] = [];
  for (const point of route) {
    const band = bandOf(point);
    const last = stretches.at(-1);
    if (last?.band === band) last.points.push(point);
    else stretches.push({ band, points: [...(last?.points.slice(-1) ?? []), point] });
  }
  return stretches.filter(({ points }) => points.length > 1);
}
