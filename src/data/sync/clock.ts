import { EMPTY_PULL } from '@/app/server/empty-pull';
import { request } from '@/app/server/request';
import { dbClockOffset, dbCountUnsynced, dbSetClockOffset } from '@/db';
import { MINUTE } from '@/domain/lengths-of-time';
import { now } from '@/platform/clock';
import { hearServerTime } from '@/platform/server-clock';
import type { Task } from './task';

/** What one answer says about the server's clock. All values are in milliseconds. */
export interface ClockSample {
  /** From the request to the end of its answer. */
  rtt: number;
  kind: 'push' | 'pull';
  /** When the answer came, by this phone's clock. */
  at: number;
  /** How far the server's clock is ahead of this phone's. */
  offset: number;
}

/**
 * Whether a new sample replaces the stored one. Quick answers are more exact than slow ones, unless
 * somebody has set a clock since.
 */
export function betterClockSample(known: ClockSample | undefined, next: ClockSample): boolean {
  if (!known) return true;
  // The server wrote down its time somewhere between request and answer. The longer that took, the
  // less exact is the offset.
  const unsure = next.rtt / 2;
  return (
    Math.abs(next.offset - known.offset) > MINUTE + unsure ||
    Math.abs(next.at - known.at) > 5 * MINUTE ||
    next.rtt < known.rtt ||
    (next.kind === 'push' && known.kind === 'pull' && next.rtt <= 2 * known.rtt)
  );
}

let bestSample: ClockSample | undefined;

/** Learns how far the server's clock is ahead. `start` is when the request was sent. */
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
  if (!betterClockSample(bestSample, sample)) return;
  bestSample = sample;
  await dbSetClockOffset(offset).catch(() => {});
}

/**
 * Learns the server's clock before a phone's first sync, if it has anything to send. The server
 * corrects times of the phone's clock by the time that the request took. So what it stores would
 * look later than a change made here meanwhile.
 */
export async function learnTime({ signal }: Task): Promise<void> {
  if (dbClockOffset() !== null || !(await dbCountUnsynced())) return;
  const start = now().getTime();
  const answer = await request<{ clock_time?: string }>('GET', EMPTY_PULL, {
    signal,
    timeout: 3000,
  }).catch(() => null);
  await takeClockSample(answer?.clock_time, start, 'pull');
}
