import { SaxesParser } from 'saxes';
import type { RoutePoint } from '@/domain/wire';

/** No screen can show more points of a route, and years of routes are stored on every phone. */
const MOST_POINTS = 1000;

/** The fields of a point, by the elements that contain them. */
const FIELDS: Record<string, 'lat' | 'lng' | 'hr'> = {
  'Position/LatitudeDegrees': 'lat',
  'Position/LongitudeDegrees': 'lng',
  'HeartRateBpm/Value': 'hr',
};

/** Leaves out points at regular distances if there are too many. The last one always stays. */
function thinned(points: RoutePoint[]): RoutePoint[] {
  const step = Math.max(1, (points.length - 1) / (MOST_POINTS - 1));
  const count = Math.min(points.length, MOST_POINTS);
  return Array.from({ length: count }, (_, place) => points[Math.round(place * step)]!);
}

/**
 * Reads a route from a TCX file as it arrives, because the file of a long day is much larger than
 * its points.
 */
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
    // Without a signal from satellites a watch knows the heart rate, but not the place.
    if (name === 'Trackpoint' && Number.isFinite(point.lat) && Number.isFinite(point.lng))
      points.push(point as RoutePoint);
  });
  const decoder = new TextDecoder();
  for await (const piece of file) parser.write(decoder.decode(piece, { stream: true }));
  parser.write(decoder.decode()).close();
  return thinned(points);
}
