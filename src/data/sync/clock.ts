import { request } from '@/app/server/request';
import { dbClockOffset, dbCountUnsynced, dbSetClockOffset, hearServerTime } from '@/db';
import { now } from '@/platform/clock';
import type { Task } from './task';

/** What one answer says of the server's clock. All in milliseconds. */
export interface ClockSample {
  /** From the question to the end of the answer. */
  rtt: number;
  kind: 'push' | 'pull';
  /** By this phone's clock. */
  at: number;
  /** How far the server's clock is ahead of this phone's. */
  offset: number;
}

const MINUTE = 60_000;

/** A quick answer says more than a slow one, unless a clock has been set since. */
export function betterClockSample(kept: ClockSample | undefined, next: ClockSample): boolean {
  if (!kept) return true;
  // The server's time was read somewhere on the way: of a slow answer nobody knows where.
  const unsure = next.rtt / 2;
  return (
    Math.abs(next.offset - kept.offset) > MINUTE + unsure ||
    Math.abs(next.at - kept.at) > 5 * MINUTE ||
    next.rtt < kept.rtt ||
    (next.kind === 'push' && kept.kind === 'pull' && next.rtt <= 2 * kept.rtt)
  );
}

let kept: ClockSample | undefined;

/** `start` is when the question was sent. */
export async function takeClockSample(
  serverTime: string | undefined,
  start: number,
  kind: ClockSample['kind'],
): Promise<void> {
  const at = now().getTime();
  const told = Date.parse(serverTime ?? '');
  if (Number.isNaN(told)) return;
  hearServerTime(told);
  const offset = told - (start + at) / 2;
  const sample = { rtt: Math.max(0, at - start), kind, at, offset };
  if (!betterClockSample(kept, sample)) return;
  kept = sample;
  await dbSetClockOffset(offset).catch(() => {});
}

/** Nothing has changed since then, so the answer is little more than the time. */
export const NOTHING = '/api/sync/pull?since=2100-01-01T00:00:00.000Z';

/**
 * To be called before a phone's first push, if it has anything to say. The server adds the time that a
 * push is under way to the times of this phone's clock, and so would take what it holds for later than
 * a correction made here meanwhile.
 */
export async function learnTime({ signal }: Task): Promise<void> {
  if (dbClockOffset() !== null || !(await dbCountUnsynced())) return;
  const start = now().getTime();
  const answer = await request<{ clock_time?: string }>('GET', NOTHING, {
    signal,
    timeout: 3000,
  }).catch(() => null);
  await takeClockSample(answer?.clock_time, start, 'pull');
}
