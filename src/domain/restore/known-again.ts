import { chanceIn } from '../made-at';

/** The fields by which a record is recognised in another database. */
export interface Marks {
  id?: unknown;
  server_id?: unknown;
  name?: unknown;
  brand?: unknown;
  start_at?: unknown;
  created_at?: unknown;
  updated_at?: unknown;
}

const ZONED = /(?:Z|[+-]\d\d:\d\d)$/;

/** Databases write "2026-03-05 12:00:00" for what is UTC. 0 for no time at all. */
export function momentOf(time: unknown): number {
  const text = typeof time === 'string' ? time.trim() : '';
  return Date.parse(ZONED.test(text) ? text : `${text.replace(' ', 'T')}Z`) || 0;
}

/**
 * A number alone says little: another phone gives it to another food, and so does another server. So
 * two things must agree, one of which is when the record was made or what its server calls it. That
 * time alone is enough where no other record can have the same.
 */
function signsOf({ id, server_id, name, brand, start_at, created_at }: Marks): string[] {
  const chance = chanceIn(created_at);
  const made = momentOf(created_at) && `${momentOf(created_at)}.${chance}`;
  const called = [name, brand, start_at].map((part) => String(part ?? '').trim()).join('\n');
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

/** Finds the record, among those that are there, of which an exported one is a version. */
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

/** Of two versions of a record the later one stays; one that was deleted since comes back. */
export const isWanted = (
  exported: Marks,
  there: (Marks & { deleted_at?: unknown }) | undefined,
): boolean =>
  !there || !!there.deleted_at || momentOf(exported.updated_at) > momentOf(there.updated_at);
