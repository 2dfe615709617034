import { setTimeout } from 'node:timers/promises';

/**
 * In milliseconds: long work runs for the first time, then other requests are answered for the
 * second.
 */
const WORK = 10;
const REST = 2;

/** Does long work in steps, and lets the server answer other requests between them. */
export async function unhurried<Result>(steps: Generator<unknown, Result>): Promise<Result> {
  for (let begun = performance.now(); ;) {
    const { done, value } = steps.next();
    if (done) return value;
    if (performance.now() - begun < WORK) continue;
    await setTimeout(REST);
    begun = performance.now();
  }
}
