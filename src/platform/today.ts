import { readable, type Readable } from 'svelte/store';
import { localDateStr } from '@/domain/dates';
import { SECOND } from '@/domain/lengths-of-time';
import type { DateKey } from '@/domain/records';
import { now } from './clock';
import { onResume } from './lifecycle';
import { isNative } from './native';

/** A new day is shown half a minute after midnight, when all clocks agree that it has begun. */
const DAY_BEGINS = 30 * SECOND;

const sinceMidnight = (moment: Date) => moment.getTime() - new Date(moment).setHours(0, 0, 0, 0);

/**
 * Today's date, for everything that shows it. The clock is read every ten seconds, because timers
 * stand still while a computer sleeps, and at once when the person comes back to the app.
 */
export const today: Readable<DateKey> = readable(localDateStr(now()), (set) => {
  const look = () => set(localDateStr(now()));
  let timer: ReturnType<typeof setTimeout> | undefined;
  function tick() {
    const wait = DAY_BEGINS - sinceMidnight(now());
    if (wait <= 0) look();
    timer = setTimeout(tick, wait > 0 ? Math.min(wait, 10 * SECOND) : 10 * SECOND);
  }
  look();
  tick();
  if (typeof document === 'undefined') return () => clearTimeout(timer);
  document.addEventListener('visibilitychange', look);
  const resumed = isNative ? onResume(look) : null;
  return () => {
    clearTimeout(timer);
    document.removeEventListener('visibilitychange', look);
    void resumed?.then((listener) => listener.remove());
  };
});
