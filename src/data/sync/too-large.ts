import { nameTooLarge } from '@/app/server/too-large';
import { dbGetPendingChanges, type PendingIds, type PushedTable } from '@/db';
import { HOUR } from '@/domain/lengths-of-time';
import type { RefusedTables } from './push';
import { SERVER_TABLES } from './push-body';

/** In milliseconds. So long such a row isn't tried again, because each try costs the person data. */
const REST = HOUR;

/** Rows that are larger than the server, or a proxy before it, allows, each with what its person reads. */
const tooLarge = new Map<string, { reason: string; until: number }>();
const nameOf = (table: PushedTable, id: number) => `${SERVER_TABLES[table]} ${id}`;

/** Call this when somebody asks for a sync, because they may have changed the limit. */
export const tryLargeRowsAgain = () => tooLarge.clear();

async function reasonFor(ids: Partial<PendingIds>): Promise<string> {
  const { diary, foods, meals, activity_log, workouts } = await dbGetPendingChanges(ids);
  const [record = {}] = [diary, foods, meals, activity_log, workouts].flat();
  return nameTooLarge(record, diary.length > 0);
}

/** Notes that a request with this row alone was too large. Only this row waits. */
export async function noteTooLarge(
  ids: Partial<PendingIds>,
  refusals: RefusedTables,
): Promise<void> {
  const reason = await reasonFor(ids);
  for (const [table, [id]] of Object.entries(ids) as [PushedTable, number[]][]) {
    if (id === undefined) continue;
    tooLarge.set(nameOf(table, id), { reason, until: performance.now() + REST });
    refusals.set(nameOf(table, id), reason);
  }
}

/** Leaves out rows that were too large a while ago, and says so. */
export function withoutTooLarge(pending: PendingIds, refusals: RefusedTables): PendingIds {
  const fits = (table: PushedTable) => (id: number) => {
    const known = tooLarge.get(nameOf(table, id));
    if (!known || known.until < performance.now()) return true;
    refusals.set(nameOf(table, id), known.reason);
    return false;
  };
  return Object.fromEntries(
    Object.entries(pending).map(([table, ids]) => [table, ids.filter(fits(table as PushedTable))]),
  ) as PendingIds;
}
