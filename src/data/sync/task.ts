import { localDataIsThisAccount, onAccountChange, sameSession } from '@/app/session';
import { oneByOne } from '@/domain/one-by-one';

/** What every step of the work with the server is given. */
export interface Task {
  signal: AbortSignal;
  /** Whether the work is still wanted. Asked before anything is written. */
  current(): boolean;
}

const running = new Map<AbortController, Promise<unknown>>();

/** Work between the phone's copy and the server. It ends with the session that it began in. */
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

/** Ends all of it, and resolves when it has ended. */
export async function stopTasks(): Promise<void> {
  for (const end of running.keys()) end.abort();
  await Promise.allSettled(running.values());
}

/** What changes many rows on both sides has the way to itself: nobody meets a row half sent. */
export const inTurn = oneByOne();
