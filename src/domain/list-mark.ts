/** Below this limit the sum is exact, whatever the order of the times. */
const LIMIT = 1e15;

/**
 * Returns a mark of a list. Two copies have the same mark if they have the same number of rows,
 * changed at the same times. So a copy that was updated only with changes can check that it hasn't
 * missed any.
 */
export const listMark = (changedAt: readonly number[]): string =>
  `${changedAt.length}-${changedAt.reduce((sum, at) => (sum + at) % LIMIT, 0)}`;
