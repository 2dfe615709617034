import { get } from 'svelte/store';
import { followTimezone, settings } from '@/app/settings';
import { currentDate, returnToToday } from '@/day';
import { today } from '@/platform/today';

/** Moves the diary on at midnight if it shows today. If it shows another day, it stays there. */
export function followToday(): void {
  let last = get(today);
  today.subscribe((date) => {
    const wasShown = get(currentDate) === last;
    if (date !== last && wasShown) void returnToToday();
    last = date;
  });
  document.addEventListener('visibilitychange', () => {
    // As long as this is empty, nobody's settings have arrived.
    if (!document.hidden && settings.timezone.get()) followTimezone();
  });
}
