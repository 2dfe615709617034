import type { ServerError } from '@/app/server/request';
import { asServerTime, dbDeleteCompletionOp, dbGetCompletionOps, type CompletionOp } from '@/db';
import { nowIso } from '@/platform/clock';
import { ask } from './ask';
import { inTask, type Task } from './task';

let sending: Promise<boolean> | undefined;
let again = false;

/**
 * Sends the marks of complete days and meals that wait; answers whether there were any. One made
 * while others are on their way goes with them.
 */
export function flushCompletionOps(): Promise<boolean> {
  again = true;
  return (sending ??= inTask(sendAll).finally(() => (sending = undefined)));
}

async function sendAll(task: Task): Promise<boolean> {
  let any = false;
  while (again && task.current()) {
    again = false;
    for (const mark of await dbGetCompletionOps()) {
      if (!task.current()) break;
      await send(task, mark);
      any = true;
    }
  }
  return any;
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
