/**
 * One thing that must stay fast. Machines differ, so it is measured beside a baseline in the same
 * run, and only their ratio counts.
 */
export interface Figure {
  what: string;
  /** The baseline that it is compared with. */
  beside: string;
  unit: 'ms' | 'kB';
  /** How many times the baseline it may take. */
  atMost: number;
  /** How much it may take in addition, in its unit. */
  plus?: number;
  measure(): Promise<{ value: number; baseline: number }>;
}

export function median(values: number[]): number {
  const sorted = values.toSorted((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)] ?? NaN;
}

/**
 * Measures both in turns, so that a busy moment of the machine hits both. The first round only
 * warms up.
 */
export async function alternate(
  rounds: number,
  value: () => Promise<number>,
  baseline: () => Promise<number>,
): Promise<{ value: number; baseline: number }> {
  const values: number[] = [];
  const baselines: number[] = [];
  for (let round = 0; round <= rounds; round++) {
    const one = await value();
    const other = await baseline();
    if (round === 0) continue;
    values.push(one);
    baselines.push(other);
  }
  return { value: median(values), baseline: median(baselines) };
}
