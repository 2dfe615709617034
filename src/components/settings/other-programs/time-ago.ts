import { derived } from 'svelte/store';
import { DAY, HOUR, MINUTE } from '@/domain/lengths-of-time';
import { dateWords, t } from '@/i18n';
import { now } from '@/platform/clock';
import type { Texts } from './program-access.svelte';

const UNITS = [
  ['day_ago', DAY],
  ['hr_ago', HOUR],
  ['min_ago', MINUTE],
] as const;
const MONTH = 30 * DAY;

/**
 * Returns a text such as "5m ago", or the date if the time is over a month ago or in the future. A
 * time without a time zone is in UTC.
 */
export const timeAgo = derived(
  [t, dateWords],
  ([$t, $dateWords]) =>
    (texts: Texts, time: string | null): string => {
      if (!time) return $t(`${texts}.row.never`);
      const moment = new Date(time.includes('T') ? time : `${time.replace(' ', 'T')}Z`);
      const age = now().getTime() - moment.getTime();
      if (Number.isNaN(age)) return time;
      if (age <= -MINUTE || age >= MONTH) return $dateWords(moment, { dateStyle: 'medium' });
      const unit = UNITS.find(([, length]) => age >= length);
      if (!unit) return $t(`${texts}.row.just_now`);
      return $t(`${texts}.row.${unit[0]}`, { n: Math.floor(age / unit[1]) });
    },
);
