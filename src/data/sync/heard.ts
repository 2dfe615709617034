import { request, type ServerError } from '@/app/server/request';
import { dbWaitAnew, getMeta, setMeta } from '@/db';
import { now } from '@/platform/clock';
import { ask } from './ask';
import { NOTHING, takeClockSample, type ClockSample } from './clock';
import type { Task } from './task';

/**
 * What this phone has last heard from its server: the name that it gives to each of its starts, and its
 * time. The phone repeats both, and a server that comes back from a copy, or empty, knows by them that it
 * has lost something.
 */
const KEY = 'server_heard';

interface Told {
  /** Missing from a server that has no names for its starts. */
  start?: string;
  server_time?: string;
  clock_time?: string;
}

const noteHeard = ({ start = '', server_time }: Told) =>
  server_time && setMeta(KEY, JSON.stringify({ start, heard: server_time }));

export const heardQuery = async (): Promise<string> =>
  new URLSearchParams(JSON.parse((await getMeta(KEY)) ?? '{}')).toString();

/** The path of a request that says so. */
export const withHeard = async (path: string): Promise<string> =>
  [path, await heardQuery()].filter(Boolean).join(path.includes('?') ? '&' : '?');

/** Whether the server lacks what this phone's copy knows. Rejects when it doesn't say. */
export const hasLost = async (): Promise<boolean> =>
  request('GET', await withHeard(NOTHING)).then(
    () => false,
    (error: ServerError) => {
      if (error.status !== 409) throw error;
      return true;
    },
  );

/** A push or a pull. */
export async function exchange<Answer>(
  task: Task,
  kind: ClockSample['kind'],
  path: string,
  body?: object,
): Promise<Answer> {
  const asked = await withHeard(path);
  const start = now().getTime();
  const method = kind === 'push' ? 'POST' : 'GET';
  const answer = await ask<Answer & Told>(task, method, asked, body);
  await takeClockSample(kind === 'push' ? answer.server_time : answer.clock_time, start, kind);
  // Before anything else is written: what counts as known there has to be missed there.
  if (task.current()) await noteHeard(answer);
  return answer;
}

/**
 * What a server has lost comes back from here: when it says so, all that this phone holds waits for it,
 * and the work begins anew.
 */
export const bringBack = <Result>(task: Task, work: () => Promise<Result>): Promise<Result> =>
  work().catch(async (error: ServerError) => {
    if (error.status !== 409 || !task.current()) throw error;
    await dbWaitAnew(task.current);
    return work();
  });
