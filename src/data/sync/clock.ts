import { dbSetClockOffset } from '@/db';
import { now } from '@/platform/clock';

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
  const offset = Date.parse(serverTime ?? '') - (start + at) / 2;
  if (Number.isNaN(offset)) return;
  const sample = { rtt: Math.max(0, at - start), kind, at, offset };
  if (!betterClockSample(kept, sample)) return;
  kept = sample;
  await dbSetClockOffset(offset).catch(() => {});
}
