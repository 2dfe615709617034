import { setImmediate } from 'node:timers/promises';
import { pause } from '@/platform/pause';

/**
 * In milliseconds. Long work runs for `WORK`. Then it rests for `REST`, and other requests are
 * answered.
 */
const WORK = 10;
const REST = 2;

/** Does long work in steps, and lets the server answer other requests between them. */
export async function unhurried<Result>(steps: Generator<unknown, Result>): Promise<Result> {
  for (let begun = performance.now(); ;) {
    const { done, value } = steps.next();
    if (done) return value;
    if (performance.now() - begun < WORK) continue;
    await pause(REST);
    // Without this, two such works would go on in turn: each finds the other's rest over, and
    // no request gets between them.
    await setImmediate();
    begun = performance.now();
  }
}
