/**
 * Restores exports, on a server and on a phone alike. Restoring adds to the existing data and
 * deletes nothing, and doing it twice changes nothing more.
 */
export { additionOf, uuidFrom, type Addition, type DayThere, type ExportedDay } from './days';
export { storableRecords } from './fitting';
export { replacesExisting, knownAgain, momentOf, type Marks } from './known-again';
export { ExportedIds } from './links';

/** Whether a fast in an export is restored. A running one isn't if another one is running already. */
export const isFastRestored = (fast: Record<string, unknown>, isFasting: boolean) =>
  !!fast.end_at || !isFasting;
