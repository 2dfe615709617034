import { mean } from './arithmetic';

export interface Point {
  x: number;
  y: number;
}

/** The straight line that fits best: how steep it is, and how high at a place. Flat, where all lie at one. */
export function straightLine(points: readonly Point[]) {
  const [middle, level] = [mean(points.map(({ x }) => x)), mean(points.map(({ y }) => y))];
  const spread = points.reduce((sum, { x }) => sum + (x - middle) ** 2, 0);
  const slope =
    spread && points.reduce((sum, { x, y }) => sum + (x - middle) * (y - level), 0) / spread;
  return { slope, level, at: (x: number) => level + slope * (x - middle) };
}
