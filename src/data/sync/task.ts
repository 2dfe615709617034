import { localDataIsThisAccount, onAccountChange, sameSession } from '@/app/session';
import { oneByOne } from '@/domain/one-by-one';

/** Passed to every step of a sync. */
export interface Task {
  signal: AbortSignal;
  /** Whether the work is still wanted. Check it before anything is written. */
  current(): boolean;
}

const running = new Map<AbortController, Promise<unknown>>();

/** Does some work between the phone's database and the server. The work ends when its session does. */
export function inTask<Result>(work: (task: Task) => Promise<Result>): Promise<Result> {
  const end = new AbortController();
  const { signal } = end;
  const isOurs = sameSession();
  const forget = onAccountChange(() => end.abort());
  const done = work({
    signal,
    current: () => !signal.aborted && isOurs() && localDataIsThisAccount(),
  }).finally(() => {
    forget();
    running.delete(end);
  });
  running.set(end, done);
  return done;
}

/** Stops all tasks, and resolves when they have ended. */
export async function stopTasks(): Promise<void> {
  for (const end of running.keys()) end.abort();
  await Promise.allSettled(running.values());
}

/**
 * Runs work that changes many rows on both sides one after the other, so that none sees rows that
 * are only half sent.
 */
export const inTurn = oneByOne();
