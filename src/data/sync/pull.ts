import { getMeta, setMeta, type ServerDeletions } from '@/db';
import { inParts } from '@/domain/parts';
import { now } from '@/platform/clock';
import { ask } from './ask';
import { takeClockSample } from './clock';
import { noteKept } from './kept';
import { noteNews } from './news';
import { CURSOR, take, type Changes } from './take';
import type { Task } from './task';

interface Answer extends Changes {
  deletions?: ServerDeletions;
  chat_history?: unknown[];
  /** From when the next pull asks. */
  server_time?: string;
  clock_time?: string;
}

const BEGINNING = '1970-01-01T00:00:00.000Z';

/** So many rows are taken over at once. */
const ROWS = 500;
/** In which the screens have their turn. */
const moment = () => new Promise((resolve) => setTimeout(resolve));

/**
 * Takes over all that has changed on the server since the last time. One that ends early asks for the
 * same again: to hear it twice does no harm.
 */
export async function pullChanges(task: Task): Promise<void> {
  const since = (await getMeta(CURSOR)) ?? BEGINNING;
  const start = now().getTime();
  const path = `/api/sync/pull?since=${encodeURIComponent(since)}`;
  const { deletions, chat_history, ...answer } = await ask<Answer>(task, 'GET', path);
  await takeClockSample(answer.clock_time, start, 'pull');
  const changes: Changes = {
    ...answer,
    deletedWorkouts: deletions?.workouts,
    deletedReadings: deletions?.wellness,
  };
  await takeAll(changes, task);
  if (!task.current()) return;
  noteNews('chat', (chat_history ?? []) as object[]);
  if (chat_history?.length)
    window.dispatchEvent(
      new CustomEvent('zv:chat-updated', { detail: { messages: chat_history } }),
    );
  if (answer.server_time) await setMeta(CURSOR, answer.server_time);
}

const lists = Object.keys(take) as (keyof Changes)[];

async function takeAll(changes: Changes, task: Task): Promise<void> {
  for (const list of lists)
    for (const part of inParts<never>((changes[list] ?? []) as never[], ROWS)) {
      if (!task.current()) return;
      const { kept = [], unfit = [] } = (await take[list](part, task)) ?? {};
      for (const row of unfit) console.warn(`[sync] pull skip ${list}:`, row);
      await noteKept(list, kept as object[]);
      noteNews(list, part);
      await moment();
    }
}
