/** Exact in any order of the times. */
const LIMIT = 1e15;

/**
 * Two copies of a list have the same mark when they hold as many rows, changed at the same moments. So a
 * copy that was kept up to date by changes alone shows whether it has missed one.
 */
export const listMark = (changedAt: readonly number[]): string =>
  `${changedAt.length}-${changedAt.reduce((sum, at) => (sum + at) % LIMIT, 0)}`;
