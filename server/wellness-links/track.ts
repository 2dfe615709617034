import { SaxesParser } from 'saxes';
import type { RoutePoint } from '@/domain/wire';

/** More than any screen can show of a route; years of them lie on every phone. */
const MOST_POINTS = 1000;

/** What a point says, by the elements in which it says so. */
const FIELDS: Record<string, 'lat' | 'lng' | 'hr'> = {
  'Position/LatitudeDegrees': 'lat',
  'Position/LongitudeDegrees': 'lng',
  'HeartRateBpm/Value': 'hr',
};

/** Every so many points, the last one among them. */
function thinned(points: RoutePoint[]): RoutePoint[] {
  const step = Math.max(1, (points.length - 1) / (MOST_POINTS - 1));
  const count = Math.min(points.length, MOST_POINTS);
  return Array.from({ length: count }, (_, place) => points[Math.round(place * step)]!);
}

/** Reads a route from a TCX file as it arrives: one of a long day is larger than all its points. */
export async function readTrack(file: AsyncIterable<Uint8Array>): Promise<RoutePoint[]> {
  const points: RoutePoint[] = [];
  const path: string[] = [];
  let point: Partial<RoutePoint> = {};
  const parser = new SaxesParser();
  parser.on('opentag', ({ name }) => {
    path.push(name);
    if (name === 'Trackpoint') point = {};
  });
  parser.on('text', (text) => {
    const field = FIELDS[path.slice(-2).join('/')];
    if (field && text.trim()) point[field] = Number(text);
  });
  parser.on('closetag', ({ name }) => {
    path.pop();
    // Without a sight of the sky there is a heart rate, but no place.
    if (name === 'Trackpoint' && Number.isFinite(point.lat) && Number.isFinite(point.lng))
      points.push(point as RoutePoint);
  });
  const decoder = new TextDecoder();
  for await (const piece of file) parser.write(decoder.decode(piece, { stream: true }));
  parser.write(decoder.decode()).close();
  return thinned(points);
}
