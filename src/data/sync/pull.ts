import { getMeta, inBackground, setMeta, type Applied, type ServerDeletions } from '@/db';
import { pause } from '@/platform/pause';
import { exchange } from './heard';
import { noteSkipped } from './skipped-rows';
import { noteNews } from './news';
import { notePushRefused } from './push-refused';
import { PULLED_UP_TO, storeRows, type Changes } from './take';
import type { Task } from './task';

interface Answer extends Changes {
  deletions?: ServerDeletions;
  chat_history?: unknown[];
  push_refused?: boolean;
  /** The next pull asks for changes since then. */
  server_time?: string;
}

const BEGINNING = '1970-01-01T00:00:00.000Z';

/**
 * How many rows are written in one transaction. The number follows the phone's speed, so that
 * nobody has to wait for the database.
 */
const ROWS = { first: 100, fewest: 50, most: 500 };
const UNNOTICED = 50;
const nextSize = (written: number, took: number) =>
  Math.min(ROWS.most, Math.max(ROWS.fewest, Math.round((written / took) * UNNOTICED)));

/**
 * Loads everything that has changed on the server since the last time. If it is interrupted, the
 * next pull loads the same again, which does no harm.
 */
export async function pullChanges(task: Task): Promise<void> {
  const since = (await getMeta(PULLED_UP_TO)) ?? BEGINNING;
  const path = `/api/sync/pull?since=${encodeURIComponent(since)}`;
  const { deletions, chat_history, push_refused, ...answer } = await exchange<Answer>(
    task,
    'pull',
    path,
  );
  const changes: Changes = {
    ...answer,
    deletedWorkouts: deletions?.workouts,
    deletedReadings: deletions?.wellness,
  };
  await takeAll(changes, task);
  if (!task.current()) return;
  await notePushRefused(!!push_refused);
  noteNews('chat', (chat_history ?? []) as object[]);
  if (chat_history?.length)
    window.dispatchEvent(
      new CustomEvent('zv:chat-updated', { detail: { messages: chat_history } }),
    );
  if (answer.server_time) await setMeta(PULLED_UP_TO, answer.server_time);
}

const lists = Object.keys(storeRows) as (keyof Changes)[];

async function takeAll(changes: Changes, task: Task): Promise<void> {
  let size = ROWS.first;
  for (const list of lists) {
    const rows = (changes[list] ?? []) as never[];
    for (let place = 0; place < rows.length;) {
      if (!task.current()) return;
      const part = rows.slice(place, place + size);
      const write = (): Promise<Applied<object> | void> => storeRows[list](part, task);
      const { result, took } = await inBackground(write);
      const { unsent = [], unfit = [] } = result ?? {};
      place += part.length;
      size = nextSize(part.length, took);
      for (const row of unfit) console.warn(`[sync] pull skip ${list}:`, row);
      await noteSkipped(list, unsent);
      noteNews(list, part);
      // Gives the screens time to react.
      await pause(0);
    }
  }
}
