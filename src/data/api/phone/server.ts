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
import type { TellServer } from './tell-server';

/**
 * In milliseconds. Requests wait no longer if the phone can do without the answer, or tries again
 * later.
 */
export const BRIEF = 3000;
const LONG = 30_000;

export const askServer: Ask = (method, path, body) =>
  request(method, path, { body, timeout: method === 'GET' ? BRIEF : LONG });

let line: Promise<unknown> = Promise.resolve();

/**
 * Sends a change to the server without making anybody wait. Changes are sent one after the other.
 * If one fails, the next sync sends it and all that follow: a change stays pending until a sync has
 * confirmed it.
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
 * Says when a change was made, so that a late request never overwrites a later change. A time of
 * the phone's own clock is left out, because the server couldn't tell a late request from a slow
 * clock.
 */
const times = (updated_at?: string) => ({
  updated_at: updated_at?.endsWith('Z') ? undefined : updated_at,
  client_now: nowIso(),
});

export const tellServer: TellServer = (row, call) => {
  if (call === 'push now') return schedulePush(0);
  if (!row?.server_id || !call) return schedulePush();
  const [method, path, change] = call(row.server_id);
  // The sync sends the picture first.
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
  // With a time of this phone's clock they would count as measured now, so the next sync sends them.
  const body_stats = at?.endsWith('Z') ? {} : unsent.body_stats;
  // The server dates the measurements by the time of the whole change.
  const change: Omit<DayVersion, 'body_stats_at'> = {
    ...makeLists((list) => saved[list]),
    edited_at: saved.edited_at,
    body_stats,
    notes: noted ? notes : undefined,
    notes_updated_at: noted ? notes_updated_at : undefined,
    deleted_uuids: saved.deleted_uuids,
  };
  if (!current()) return;
  const body = { ...change, ...times(at) };
  await request('PUT', `/api/diary/${date}`, { body, timeout: BRIEF });
  if (current()) await dbBodyStatsHeard(date, body_stats, unsent.at);
}

/** Sends a changed day. The server merges it, so only measurements that changed here go along. */
export const tellDay = (day: LocalDay, saved: DiaryWritePayload): void =>
  phonePicturesIn(saved.items).length
    ? schedulePush()
    : tell((current) => sendDay(day, saved, current));
