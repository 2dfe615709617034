import { mean } from './arithmetic';

export interface Point {
  x: number;
  y: number;
}

/**
 * Returns the straight line that fits the points best: its slope, and a function for its height. If
 * all points have the same x, it is flat.
 */
export function straightLine(points: readonly Point[]) {
  const [middle, level] = [mean(points.map(({ x }) => x)), mean(points.map(({ y }) => y))];
  const spread = points.reduce((sum, { x }) => sum + (x - middle) ** 2, 0);
  const slope =
    spread && points.reduce((sum, { x, y }) => sum + (x - middle) * (y - level), 0) / spread;
  return { slope, level, at: (x: number) => level + slope * (x - middle) };
}
