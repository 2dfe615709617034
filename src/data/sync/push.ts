import { logVerbose } from '@/app/diagnostics';
import { explain } from '@/app/server/explain';
import { reasonIn, type ServerError } from '@/app/server/request';
import {
  dbGetPendingIds,
  dbGetPendingSettings,
  dbLinkDiaryItems,
  type PendingIds,
  type PushedRow,
  type PushedTable,
} from '@/db';
import { inParts } from '@/domain/parts';
import { readPushAnswer } from '@/domain/wire';
import { nowIso } from '@/platform/clock';
import { learnTime } from './clock';
import { exchange } from './heard';
import { joinAccount } from './join';
import { flushCompletionOps } from './marks';
import { bringLacking, rowsToSend } from './pictures';
import { bodyOf, SERVER_TABLES } from './push-body';
import { takeAnswer } from './push-answer';
import type { Task } from './task';
import { noteTooLarge, withoutTooLarge } from './too-large';

/** How many rows go in one request. Workouts may have long routes, so fewer of them do. */
const ROWS = 200;
const WORKOUTS = 20;

/** Foods are sent before the meals that contain them, and both before the days that refer to them. */
const GROUPS: PushedTable[][] = [
  ['foods'],
  ['meals'],
  ['diary', 'activity_log', 'fasts', 'wellness_data'],
  ['workouts'],
];
const ALL = GROUPS.flat();

/**
 * Tables that the server has refused, each with its reason. Their rows wait for the next sync. Single
 * rows that are too large are there, too, as "diary 12".
 */
export type RefusedTables = Map<string, string>;

/** Reports how many rows of a table were sent, and how many there are. */
export type OnPushProgress = (kind: PushedTable | 'pictures', done: number, count: number) => void;

/**
 * Sends everything that the server doesn't have yet. Changes that are made meanwhile go with the
 * next push. `refusals` is filled in even if this fails halfway.
 */
export async function pushChanges(
  task: Task,
  onProgress?: OnPushProgress,
  refusals: RefusedTables = new Map(),
): Promise<RefusedTables> {
  await learnTime(task);
  await joinAccount(task);
  await flushCompletionOps().catch((error: ServerError) => {
    if (error.status === 401) throw error;
    console.warn('[sync] completion marks wait for the next sync:', error.message);
  });
  await bringLacking(task);
  const done = progress(onProgress);
  const created: PushedRow[] = [];
  const waiting = Object.values(await dbGetPendingIds()).flat().length;
  const groups = waiting > ROWS ? [...GROUPS] : [ALL];
  for (let group = groups.shift(); group && task.current(); group = groups.shift()) {
    // Entries that refer to the new foods and meals now get their server ids, so they have changed
    // and are sent, too.
    await dbLinkDiaryItems(created.splice(0), task.current);
    const tables = group.filter((table) => !refusals.has(SERVER_TABLES[table]));
    const pending = withoutTooLarge(await dbGetPendingIds(), refusals);
    for (const ids of requests(pending, tables)) {
      created.push(...(await sendInParts(task, ids, refusals)));
      done(ids, pending);
    }
    if (!groups.length && created.length) groups.push(ALL);
  }
  return refusals;
}

function progress(onProgress: OnPushProgress = () => {}) {
  const sent: Partial<Record<PushedTable, number>> = {};
  return (ids: Partial<PendingIds>, pending: PendingIds) => {
    for (const table of ALL) {
      if (!ids[table]?.length) continue;
      const done = (sent[table] ?? 0) + ids[table].length;
      sent[table] = done;
      onProgress(table, done, Math.max(done, pending[table].length));
    }
  };
}

/**
 * Splits the rows into requests. There is always at least one, because settings and deleted entries
 * have no ids here.
 */
function requests(
  ids: Partial<PendingIds>,
  tables: PushedTable[],
  most = tables[0] === 'workouts' ? WORKOUTS : ROWS,
): Partial<PendingIds>[] {
  const rows = tables.flatMap((table) => (ids[table] ?? []).map((id) => ({ table, id })));
  const idsOf = (part: typeof rows, table: PushedTable) =>
    part.flatMap((row) => (row.table === table ? row.id : []));
  return inParts(rows, most)
    .concat(rows.length ? [] : [[]])
    .map((part) => Object.fromEntries(tables.map((table) => [table, idsOf(part, table)])));
}

/** Sends rows, in smaller requests if a proxy before the server finds one too large. */
async function sendInParts(
  task: Task,
  ids: Partial<PendingIds>,
  refusals: RefusedTables,
): Promise<PushedRow[]> {
  try {
    return await send(task, ids, refusals);
  } catch (error) {
    if ((error as ServerError).status !== 413) throw error;
    const count = Object.values(ids).flat().length;
    const parts = requests(ids, Object.keys(ids) as PushedTable[], Math.ceil(count / 2));
    if (count < 2) {
      const hasSettings = !refusals.has('settings') && (await dbGetPendingSettings()).length > 0;
      if (count && hasSettings) parts.unshift({});
      else if (count) return noteTooLarge(ids, refusals).then(() => []);
      else if (hasSettings) return refusals.set('settings', explain(error)) && [];
      else throw error;
    }
    const created: PushedRow[] = [];
    for (const part of parts) created.push(...(await sendInParts(task, part, refusals)));
    return created;
  }
}

/** Sends one request. Returns the foods and meals that are new on the server. */
async function send(
  task: Task,
  ids: Partial<PendingIds>,
  refusals: RefusedTables,
): Promise<PushedRow[]> {
  const rows = await rowsToSend(ids, task);
  // Settings go with the first request, because they say who may see new foods.
  const settings = refusals.has('settings') ? [] : await dbGetPendingSettings();
  if (!ids.diary) rows.tombstones = {};
  const body = await bodyOf(rows, settings);
  const filled = Object.entries(body).filter(([, { length }]) => length);
  if (!filled.length || !task.current()) return [];

  logVerbose('[sync] pushing:', ...filled.map(([table, { length }]) => `${length} ${table}`));
  const sent = { ...body, client_now: nowIso() };
  const answer = await exchange(task, 'push', '/api/sync/push', sent);
  const { taken, refused } = readPushAnswer(body, answer, reasonIn);
  for (const [table, reason] of refused) refusals.set(table, reason);
  return takeAnswer({ rows, settings }, taken, task);
}
