import { pause } from '@/platform/pause';

/** In milliseconds. One tap needs several operations, and the next one may follow within this time. */
const BREATH = 20;
/** In milliseconds. Background work waits no longer than this. */
const PATIENCE = 100;

let isBackground = false;
let running = 0;
let endedAt = -Infinity;

/** Call this when a database operation begins. Returns a function to call when it ends. */
export function noteUse(): () => void {
  if (isBackground) return () => {};
  running += 1;
  return () => {
    running -= 1;
    endedAt = performance.now();
  };
}

async function whileInUse(): Promise<void> {
  const begun = performance.now();
  const isInUse = () => running > 0 || performance.now() - endedAt < BREATH;
  while (isInUse() && performance.now() - begun < PATIENCE) await pause(5);
}

/**
 * Runs an operation when nobody else is using the database, so that people's own changes come
 * first. Returns its result and the milliseconds that it took.
 */
export async function inBackground<Result>(begin: () => Promise<Result>) {
  await whileInUse();
  const begun = performance.now();
  isBackground = true;
  let work: Promise<Result>;
  try {
    work = begin();
  } finally {
    isBackground = false;
  }
  const result = await work;
  return { result, took: performance.now() - begun };
}
