import { randomDigitsOf } from '../made-at';

/** The fields by which a record is recognised in another database. */
export interface Marks {
  id?: unknown;
  server_id?: unknown;
  name?: unknown;
  brand?: unknown;
  start_at?: unknown;
  date?: unknown;
  created_at?: unknown;
  updated_at?: unknown;
}

const ZONED = /(?:Z|[+-]\d\d:\d\d)$/;

/**
 * Returns a time in milliseconds, or 0 if there is none. Databases write "2026-03-05 12:00:00" for
 * a time in UTC.
 */
export function momentOf(time: unknown): number {
  const text = typeof time === 'string' ? time.trim() : '';
  return Date.parse(ZONED.test(text) ? text : `${text.replace(' ', 'T')}Z`) || 0;
}

/**
 * Returns keys that identify a record. Its id alone isn't enough, because another phone or server
 * may have given the same id to another record. So two things must match, one of them the creation
 * time or the server's id. The creation time alone is enough if it has random digits.
 */
function signsOf({ id, server_id, name, brand, start_at, date, created_at }: Marks): string[] {
  const chance = randomDigitsOf(created_at);
  const made = momentOf(created_at) && `${momentOf(created_at)}.${chance}`;
  const called = [name, brand, start_at, date].map((part) => String(part ?? '').trim()).join('\n');
  const pairs = [
    ['made', made, chance],
    ['server and made', server_id, made],
    ['server and called', server_id, called.trim() && called],
    ['made and id', made, id],
    ['made and called', made, called.trim() && called],
  ];
  return pairs
    .filter(([, one, other]) => one && other)
    .map((pair) => pair.map((part) => String(part).toLowerCase()).join('\n'));
}

/** Returns a function that finds the existing record for an exported one. */
export function knownAgain<There extends Marks>(there: Iterable<There>) {
  const bySign = new Map<string, There>();
  for (const row of there)
    for (const sign of signsOf(row)) if (!bySign.has(sign)) bySign.set(sign, row);
  return (exported: Marks): There | undefined => {
    if (!bySign.size) return undefined;
    for (const sign of signsOf(exported)) if (bySign.has(sign)) return bySign.get(sign);
    return undefined;
  };
}

/**
 * Whether an exported record replaces the existing one. The later version counts, and deleted
 * records come back.
 */
export const replacesExisting = (
  exported: Marks,
  there: (Marks & { deleted_at?: unknown }) | undefined,
): boolean =>
  !there || !!there.deleted_at || momentOf(exported.updated_at) > momentOf(there.updated_at);
