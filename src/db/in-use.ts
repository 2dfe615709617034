/** One tap needs several operations. The next one may follow within so many milliseconds. */
const BREATH = 20;
/** Background work waits no longer than this. */
const PATIENCE = 100;

let isBackground = false;
let running = 0;
let endedAt = -Infinity;

/** To be called when a database operation begins. Returns what is to be called when it ends. */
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
  while (isInUse() && performance.now() - begun < PATIENCE)
    await new Promise((resolve) => setTimeout(resolve, 5));
}

/**
 * Runs an operation when nobody else uses the database, so that people's own changes come first. Returns its
 * result and the milliseconds that it took.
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
