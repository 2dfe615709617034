import { EMPTY_PULL } from '@/app/server/empty-pull';
import { request, type ServerError } from '@/app/server/request';
import { dbWaitAnew, getMeta, setMeta } from '@/db';
import { now } from '@/platform/clock';
import { ask } from './ask';
import { takeClockSample, type ClockSample } from './clock';
import type { Task } from './task';

/**
 * What this phone has last received from its server: the name of the server's current start, and
 * its time. The phone repeats both in its requests. If the server was restored from a backup, or is
 * empty, it sees by them that it has lost something. After that only `lost` stands here, until the
 * server answers the next exchange.
 */
const KEY = 'server_heard';

interface ServerTimes {
  /** Missing if the server has no names for its starts. */
  start?: string;
  server_time?: string;
  clock_time?: string;
}

const noteHeard = ({ start = '', server_time }: ServerTimes) =>
  server_time && setMeta(KEY, JSON.stringify({ start, heard: server_time }));

export const heardQuery = async (): Promise<string> =>
  new URLSearchParams(JSON.parse((await getMeta(KEY)) ?? '{}')).toString();

/** Adds the name of the start and the time to the path of a request. */
export const withHeard = async (path: string): Promise<string> =>
  [path, await heardQuery()].filter(Boolean).join(path.includes('?') ? '&' : '?');

/** Whether the server has lost data that this phone knows. Rejects without a clear answer. */
export async function hasServerLostData(): Promise<boolean> {
  const heard = new URLSearchParams(await heardQuery());
  if (heard.has('lost')) return true;
  return request('GET', await withHeard(EMPTY_PULL)).then(
    () => false,
    (error: ServerError) => {
      if (error.status !== 409) throw error;
      return true;
    },
  );
}

/** Sends the request of a push or a pull. */
export async function exchange<Answer>(
  task: Task,
  kind: ClockSample['kind'],
  path: string,
  body?: object,
): Promise<Answer> {
  const asked = await withHeard(path);
  const start = now().getTime();
  const method = kind === 'push' ? 'POST' : 'GET';
  const answer = await ask<Answer & ServerTimes>(task, method, asked, body);
  await takeClockSample(kind === 'push' ? answer.server_time : answer.clock_time, start, kind);
  // This is stored before anything else. The phone will count its rows as known to the server, so
  // it has to notice if the server loses them.
  if (task.current()) await noteHeard(answer);
  return answer;
}

/**
 * Does some work, and repeats it if the server says that it has lost data. Before the second try
 * all data on the phone is marked to be sent again.
 */
export const bringBack = <Result>(task: Task, work: () => Promise<Result>): Promise<Result> =>
  work().catch(async (error: ServerError) => {
    if (error.status !== 409 || !task.current()) throw error;
    await dbWaitAnew(task.current);
    return work();
  });
