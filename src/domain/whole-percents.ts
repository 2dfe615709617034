/** Returns whole percentages of the total that add up to 100. The largest fractions are rounded up. */
export function wholePercents(parts: readonly number[]): number[] {
  const total = parts.reduce((sum, part) => sum + part, 0);
  if (total <= 0) return parts.map(() => 0);
  const exact = parts.map((part) => (part / total) * 100);
  const whole = exact.map(Math.floor);
  const left = 100 - whole.reduce((sum, part) => sum + part, 0);
  const fraction = (place: number) => exact[place]! - whole[place]!;
  const places = [...whole.keys()].sort((one, other) => fraction(other) - fraction(one));
  for (const place of places.slice(0, left)) whole[place]! += 1;
  return whole;
}
