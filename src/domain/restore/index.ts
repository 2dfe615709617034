/**
 * How an export comes back, on a server and on a phone alike: it adds to what somebody has and takes
 * nothing away, and to restore it twice is to restore it once.
 */
export { additionOf, uuidFrom, type Addition, type DayThere, type ExportedDay } from './days';
export { fitting } from './fitting';
export { isWanted, knownAgain, momentOf, type Marks } from './known-again';
export { Links } from './links';

/** Of the fasts that still run in an export none comes back while another one runs. */
export const comesBack = (fast: Record<string, unknown>, isFasting: boolean) =>
  !!fast.end_at || !isFasting;
