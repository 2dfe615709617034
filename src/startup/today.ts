import { get } from 'svelte/store';
import { currentDate, returnToToday } from '@/day';
import { localDateStr } from '@/domain/dates';
import { now } from '@/platform/clock';
import { isNative } from '@/platform/native';
import { onResume } from '@/platform/lifecycle';

/** Half a minute into the next day: by then every clock involved agrees that it has begun. */
function untilTomorrow(moment: Date): number {
  const next = new Date(moment.getFullYear(), moment.getMonth(), moment.getDate() + 1, 0, 0, 30);
  return next.getTime() - moment.getTime();
}

/** A diary left open on today moves on with the day; one open on another day stays there. */
export function followToday(): void {
  let today = localDateStr(now());
  let timer: ReturnType<typeof setTimeout> | undefined;

  function check() {
    const moment = now();
    const date = localDateStr(moment);
    if (date !== today && get(currentDate) === today) void returnToToday();
    today = date;
    clearTimeout(timer);
    timer = setTimeout(check, untilTomorrow(moment));
  }

  check();
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden) check();
  });
  if (isNative) void onResume(check);
}
