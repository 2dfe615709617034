/*
 * Turns the run of a day into 600 points with place and heart rate. A closed curve is drawn in
 * units of its own, measured, and scaled until its length is the distance of the run. A day
 * without a distance gives no points.
 */
import type { DateKey } from '@/domain/records';
import type { RoutePoint } from '@/domain/wire';
import { chance, livedDay } from './person';

/** A lake with woods around it. */
const START = { lat: 52.5, lng: 13.25 };
const KM_PER_DEGREE = 111.2;
const POINTS = 600;
const degrees = (value: number) => Number(value.toFixed(6));

/**
 * Returns the track of a run around the lake. The heart warms up at first and is fastest at the
 * end.
 */
export function trackOf(account: number, date: DateKey): RoutePoint[] {
  const run = livedDay(account, date).workout;
  if (!run?.km) return [];
  const [turn, bend] = [
    chance(account, date, 'turn', 0, 6),
    chance(account, date, 'bend', 0.1, 0.3),
  ];
  const far = (angle: number) =>
    1 + bend * Math.sin(2 * angle + turn) + 0.08 * Math.sin(5 * angle - turn);
  const shape = Array.from({ length: POINTS }, (_, place) => {
    const angle = turn + (place / (POINTS - 1)) * 2 * Math.PI;
    return [Math.cos(angle) * far(angle), Math.sin(angle) * far(angle)] as const;
  });
  // Without its first point the list is shifted by one, so shape[place] is the point before [x,
  // y].
  const length = shape
    .slice(1)
    .reduce(
      (sum, [x, y], place) => sum + Math.hypot(x - shape[place]![0], y - shape[place]![1]),
      0,
    );
  const scale = run.km / length / KM_PER_DEGREE;
  return shape.map(([x, y], place) => {
    const part = place / (POINTS - 1);
    // Full effort is reached after 40% of the way, at about 0.77, and grows towards 1 at the end.
    // The small wave can lift it above 1, hence the cap at maxHeartRate below.
    const effort = Math.min(1, part * 2.5) * (0.75 + 0.25 * part ** 3) + 0.03 * Math.sin(part * 40);
    return {
      lat: degrees(START.lat + y * scale),
      lng: degrees(START.lng + (x * scale) / Math.cos((START.lat * Math.PI) / 180)),
      hr: Math.round(Math.min(run.maxHeartRate, 105 + effort * (run.maxHeartRate - 105))),
    };
  });
}
