import type { ServerError } from '@/app/server/request';
import { asServerTime, dbDeleteCompletionOp, dbGetCompletionOps, type CompletionOp } from '@/db';
import { nowIso } from '@/platform/clock';
import { ask } from './ask';
import { inTask, type Task } from './task';

let sending: Promise<boolean> | undefined;
let again = false;

/**
 * Sends waiting marks of complete days and meals. Returns whether there were any. Marks that are
 * made meanwhile are sent, too.
 */
export function flushCompletionOps(): Promise<boolean> {
  again = true;
  return (sending ??= inTask(sendAll).finally(() => (sending = undefined)));
}

async function sendAll(task: Task): Promise<boolean> {
  let any = false;
  while (again && task.current()) {
    again = false;
    const marks = await dbGetCompletionOps();
    await sendDays(task, marks);
    any ||= marks.length > 0;
  }
  return any;
}

/**
 * How many days are sent at the same time, because there may be years of them. The marks of one day
 * keep their order.
 */
const AT_ONCE = 6;

async function sendDays(task: Task, marks: CompletionOp[]): Promise<void> {
  const days = new Map<string, CompletionOp[]>();
  for (const mark of marks) days.set(mark.date, [...(days.get(mark.date) ?? []), mark]);
  const waiting = [...days.values()];
  async function work() {
    for (let day = waiting.shift(); day; day = waiting.shift())
      for (const mark of day) if (task.current()) await send(task, mark);
  }
  const workers = Array.from({ length: AT_ONCE }, () =>
    work().catch((error) => {
      waiting.length = 0;
      throw error;
    }),
  );
  const failed = (await Promise.allSettled(workers)).find(({ status }) => status === 'rejected');
  if (failed) throw (failed as PromiseRejectedResult).reason;
}

async function send(task: Task, { id, date, slot, completed, at }: CompletionOp): Promise<void> {
  const body = {
    completed: !!completed,
    ...(at && { at: asServerTime(at), client_now: nowIso() }),
  };
  const [path, said] =
    slot === null ? ['completion', body] : ['meal-completion', { slot, ...body }];
  await ask(task, 'PUT', `/api/diary/${date}/${path}`, said).catch((error: ServerError) => {
    if (error.offline) throw error;
    console.warn(`[sync] the server would not mark ${date}:`, error.message);
  });
  if (task.current()) await dbDeleteCompletionOp(id);
}
