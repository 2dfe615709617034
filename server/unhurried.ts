import { setTimeout } from 'node:timers/promises';

/** Milliseconds of long work, and of the rest that follows: in it somebody else gets a whole answer. */
const WORK = 10;
const REST = 2;

/** Goes through long work step by step, so that nobody else waits for its end. */
export async function unhurried<Result>(steps: Generator<unknown, Result>): Promise<Result> {
  for (let begun = performance.now(); ;) {
    const { done, value } = steps.next();
    if (done) return value;
    if (performance.now() - begun < WORK) continue;
    await setTimeout(REST);
    begun = performance.now();
  }
}
