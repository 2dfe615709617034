/** Whoever needs the display to stay on. */
const tickets = new Set<symbol>();
let lock: WakeLockSentinel | undefined;
let follows = false;

async function hold(): Promise<void> {
  if (!tickets.size || (lock && !lock.released)) return;
  const fresh = await navigator.wakeLock?.request('screen').catch(() => undefined);
  if (tickets.size && (!lock || lock.released)) lock = fresh;
  else void fresh?.release().catch(() => {});
}

/** Keeps the display on until the last of those who asked for it has called what this answers. */
export async function acquireWakeLock(): Promise<() => Promise<void>> {
  const ticket = Symbol('wake-lock-ticket');
  tickets.add(ticket);
  // A page that is hidden loses the lock.
  if (!follows) document.addEventListener('visibilitychange', () => document.hidden || hold());
  follows = true;
  // Some browsers never answer: nobody waits for it.
  void hold();
  return async () => {
    if (!tickets.delete(ticket) || tickets.size) return;
    const held = lock;
    lock = undefined;
    await held?.release().catch(() => {});
  };
}
