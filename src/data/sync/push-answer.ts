import {
  dbMarkSettingsSynced,
  dbMarkSynced,
  dbMarkTombstonesSynced,
  dbUpsertFromServer,
  type PendingRows,
  type PushedRow,
  type PushedTable,
  type SentRow,
} from '@/db';
import type { ServerId } from '@/domain/ids';
import type { PushAnswer, PushedEntry, SettingRow } from '@/domain/wire';
import { SERVER_TABLES } from './push-body';
import { takeSettings } from './settings';
import type { Task } from './task';

interface Sent {
  rows: PendingRows;
  settings: SettingRow[];
}

/**
 * Of these tables the later version of a row counts. The server returns its own version if that is
 * the later one.
 */
const COMPARED = ['foods', 'meals', 'activity_log', 'fasts'] as const;

const theirs = (entries: PushedEntry[] = []) => entries.flatMap(({ row }) => (row as never) ?? []);

/** Leaves out new rows that are missing in the answer, because the server hasn't stored them. */
function arrived(rows: (SentRow & { deleted_at?: string | null })[], entries: PushedEntry[]) {
  const said = new Map(entries.map((entry) => [entry.client_id, entry]));
  return rows.flatMap((row) => {
    const entry = said.get(row.id);
    const server_id = (entry?.server_id as ServerId | null | undefined) ?? row.server_id;
    const there = { ...row, server_id, dated: entry?.updated_at };
    return server_id || (entry && row.deleted_at) ? there : [];
  });
}

function createdIn(table: 'foods' | 'meals', before: SentRow[], after: SentRow[]): PushedRow[] {
  const isNew = new Set(before.filter((row) => !row.server_id).map(({ id }) => id));
  return after.flatMap(({ id, server_id }) =>
    isNew.has(id) && server_id ? { table, localId: id, serverId: server_id } : [],
  );
}

/**
 * Stores what the server's answer says about the rows that were sent. Returns the foods and meals
 * that are new on the server.
 */
export async function takeAnswer(
  { rows, settings }: Sent,
  taken: PushAnswer['taken'],
  task: Task,
): Promise<PushedRow[]> {
  const { current } = task;
  const created: PushedRow[] = [];
  for (const table of Object.keys(SERVER_TABLES) as PushedTable[]) {
    const entries = taken[SERVER_TABLES[table]];
    if (!entries) continue;
    const there = table === 'wellness_data' ? rows[table] : arrived(rows[table], entries);
    await dbMarkSynced(table, there, current);
    if (table === 'diary') await dbMarkTombstonesSynced(rows.tombstones, current);
    if (table === 'foods' || table === 'meals')
      created.push(...createdIn(table, rows[table], there));
  }
  for (const table of COMPARED) {
    const later = theirs(taken[SERVER_TABLES[table]]);
    if (later.length) await dbUpsertFromServer(table, later, current);
  }
  if (taken.settings) {
    await dbMarkSettingsSynced(settings, current);
    await takeSettings(theirs(taken.settings), task);
  }
  return created;
}
