import { readable, type Readable } from 'svelte/store';
import { localDateStr } from '@/domain/dates';
import type { DateKey } from '@/domain/records';
import { now } from './clock';
import { onResume } from './lifecycle';
import { isNative } from './native';

/** Returns the time until half a minute after midnight, when all clocks agree that the day has begun. */
function untilTomorrow(moment: Date): number {
  const next = new Date(moment.getFullYear(), moment.getMonth(), moment.getDate() + 1, 0, 0, 30);
  return next.getTime() - moment.getTime();
}

/**
 * Today's date, for everything that shows it. It changes at midnight, and is checked when the
 * person comes back to the app, because the device may have slept or travelled.
 */
export const today: Readable<DateKey> = readable(localDateStr(now()), (set) => {
  let timer: ReturnType<typeof setTimeout> | undefined;
  function look() {
    const moment = now();
    set(localDateStr(moment));
    clearTimeout(timer);
    timer = setTimeout(look, untilTomorrow(moment));
  }
  look();
  if (typeof document === 'undefined') return () => clearTimeout(timer);
  document.addEventListener('visibilitychange', look);
  const resumed = isNative ? onResume(look) : null;
  return () => {
    clearTimeout(timer);
    document.removeEventListener('visibilitychange', look);
    void resumed?.then((listener) => listener.remove());
  };
});
