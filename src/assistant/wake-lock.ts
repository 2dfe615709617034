/** All callers that need the display to stay on. */
const tickets = new Set<symbol>();
let lock: WakeLockSentinel | undefined;
let follows = false;

async function hold(): Promise<void> {
  if (!tickets.size || (lock && !lock.released)) return;
  const fresh = await navigator.wakeLock?.request('screen').catch(() => undefined);
  if (tickets.size && (!lock || lock.released)) lock = fresh;
  else void fresh?.release().catch(() => {});
}

/** Keeps the display on until every caller has called the function that this returns. */
export async function acquireWakeLock(): Promise<() => Promise<void>> {
  const ticket = Symbol('wake-lock-ticket');
  tickets.add(ticket);
  // A hidden page loses the lock, so it is requested again.
  if (!follows) document.addEventListener('visibilitychange', () => document.hidden || hold());
  follows = true;
  // Some browsers never answer, so this isn't awaited.
  void hold();
  return async () => {
    if (!tickets.delete(ticket) || tickets.size) return;
    const held = lock;
    lock = undefined;
    await held?.release().catch(() => {});
  };
}
