import { dayListNames, dayLists, type DateKey, type DeletedUuids } from '@/domain/records';
import { serverNowIso } from '@/platform/server-clock';
import type { Statement } from '@/platform/sqlite';
import { listed } from './rows';

/**
 * Notes for the server which entries of a day were deleted. Entries that are there again, because
 * the deletion was undone, must not be deleted on the server.
 */
export function tombstones(
  date: DateKey,
  deleted: Partial<DeletedUuids> | undefined,
  held: string[],
): Statement[] {
  const gone = dayListNames.flatMap((list) =>
    (deleted?.[list] ?? [])
      .filter((uuid) => typeof uuid === 'string' && uuid)
      .map((uuid) => [dayLists[list].tombstone, uuid]),
  );
  return [
    {
      statement: `INSERT INTO diary_tombstones (date, kind, uuid, deleted_at, sync_status)
        SELECT ?, value ->> 0, value ->> 1, ?, 'pending' FROM json_each(?) WHERE true
        ON CONFLICT DO NOTHING`,
      values: [date, serverNowIso(), listed(gone)],
    },
    {
      statement: `DELETE FROM diary_tombstones WHERE user_id = 1 AND date = ?
        AND sync_status = 'pending' AND uuid IN (SELECT value FROM json_each(?))`,
      values: [date, listed(held)],
    },
  ];
}
