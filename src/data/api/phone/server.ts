import { serverKeepsNotes } from '@/app/server/identity';
import { request } from '@/app/server/request';
import { sameSession } from '@/app/session';
import { schedulePush } from '@/data/sync';
import { asServerTime, dbBodyStatsHeard, type Current, type LocalDay } from '@/db';
import { phonePicturesIn } from '@/domain/item-image';
import type { DayVersion } from '@/domain/merge-day';
import { makeLists, type DiaryWritePayload } from '@/domain/records';
import { nowIso } from '@/platform/clock';
import type { Ask } from './paths';
import type { Tell } from './tell';

/** Nobody waits longer for what this phone can do without, or does again later. */
export const BRIEF = 3000;
const LONG = 30_000;

export const askServer: Ask = (method, path, body) =>
  request(method, path, { body, timeout: method === 'GET' ? BRIEF : LONG });

let line: Promise<unknown> = Promise.resolve();

/**
 * Nobody waits for what the server is told, and it hears of changes in their order. When one does not
 * reach it, the next push carries that one and all behind it: what changed here stays pending until
 * a push has made sure.
 */
function tell(send: (current: Current) => Promise<unknown>): void {
  const current = sameSession();
  const mine = (line = line.then(() => current() && send(current)));
  mine.catch(() => {
    if (line === mine) line = Promise.resolve();
    schedulePush();
  });
}

/**
 * When a change was made, so that a request which comes late never wins over a later change. By this
 * phone's own clock the server could not tell that from a clock that is behind.
 */
const times = (updated_at?: string) => ({
  updated_at: updated_at?.endsWith('Z') ? undefined : updated_at,
  client_now: nowIso(),
});

export const tellServer: Tell = (row, call) => {
  if (call === 'push now') return schedulePush(0);
  if (!row?.server_id || !call) return schedulePush();
  const [method, path, change] = call(row.server_id);
  // A push sends the picture first.
  if (phonePicturesIn(change).length) return schedulePush();
  tell(() => {
    const body = change && { ...change, ...times(row.updated_at) };
    return request(method, path, { body, timeout: BRIEF });
  });
};

async function sendDay(day: LocalDay, saved: DiaryWritePayload, current: Current) {
  const { date, unsent, notes, notes_updated_at } = day;
  const noted = unsent.notes || ((notes || notes_updated_at) && !(await serverKeepsNotes()));
  const at = unsent.at && asServerTime(unsent.at);
  // By this phone's own clock they would count as measured now: they go with the next push.
  const body_stats = at?.endsWith('Z') ? {} : unsent.body_stats;
  const change: DayVersion = {
    ...makeLists((list) => saved[list]),
    body_stats,
    ...(noted && { notes, notes_updated_at }),
    deleted_uuids: saved.deleted_uuids,
  };
  if (!current()) return;
  const body = { ...change, ...times(at) };
  await request('PUT', `/api/diary/${date}`, { body, timeout: BRIEF });
  if (current()) await dbBodyStatsHeard(date, body_stats, unsent.at);
}

/** The server merges a day, so only the measurements that changed here go along. */
export const tellDay = (day: LocalDay, saved: DiaryWritePayload): void =>
  phonePicturesIn(saved.items).length
    ? schedulePush()
    : tell((current) => sendDay(day, saved, current));
