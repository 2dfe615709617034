import { derived } from 'svelte/store';
import { dateWords, t } from '@/i18n';
import { now } from '@/platform/clock';
import type { Texts } from './program-access.svelte';

const UNITS = [
  ['day_ago', 86_400],
  ['hr_ago', 3600],
  ['min_ago', 60],
] as const;
const MONTH = 30 * 86_400;

/**
 * Returns a text such as "5m ago", or the date if the time is over a month ago or in the future. A
 * time without a time zone is in UTC.
 */
export const when = derived(
  [t, dateWords],
  ([$t, $dateWords]) =>
    (texts: Texts, time: string | null): string => {
      if (!time) return $t(`${texts}.row.never`);
      const moment = new Date(time.includes('T') ? time : `${time.replace(' ', 'T')}Z`);
      const seconds = Math.floor((now().getTime() - moment.getTime()) / 1000);
      if (Number.isNaN(seconds)) return time;
      if (seconds <= -60 || seconds >= MONTH) return $dateWords(moment, { dateStyle: 'medium' });
      const unit = UNITS.find(([, length]) => seconds >= length);
      if (!unit) return $t(`${texts}.row.just_now`);
      return $t(`${texts}.row.${unit[0]}`, { n: Math.floor(seconds / unit[1]) });
    },
);
