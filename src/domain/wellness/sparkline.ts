/** Returns the path of an SVG for the line below a number. Empty with fewer than two values. */
export function sparklinePath(
  series: readonly (number | null | undefined)[],
  width = 56,
  height = 24,
): string {
  const known = series.flatMap((value, place) => (value == null ? [] : [[place, value] as const]));
  if (known.length < 2) return '';
  const values = known.map(([, value]) => value);
  const low = Math.min(...values);
  const range = Math.max(...values) - low || 1;
  return known
    .map(([place, value], point) => {
      const x = (place / (series.length - 1)) * width;
      const y = height - ((value - low) / range) * (height - 4) - 2;
      return `${point ? 'L' : 'M'}${x.toFixed(1)},${y.toFixed(1)}`;
    })
    .join(' ');
}
