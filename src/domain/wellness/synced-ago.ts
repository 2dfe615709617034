import { localDateStr } from '../dates';
import { MINUTE } from '../lengths-of-time';
import type { DateKey } from '../records';
import { ageOf, agoText } from '../size-and-age';
import type { Say } from '../text-key';

/** Returns how long ago a phone has synced in the background. The time is rounded to the nearest unit. */
export function formatBackgroundSyncAgo(
  time: string | null | undefined,
  now: number,
  say: Say,
): string {
  const passed = (now - Date.parse(time ?? '')) / MINUTE;
  if (Number.isNaN(passed)) return say('updates.last_checked_never');
  const minutes = Math.max(0, Math.round(passed));
  const hours = Math.round(minutes / 60);
  if (!minutes) return say('settings_wellness.hc.just_now');
  if (minutes < 60) return say('settings_backup.full_backup.min_ago', { n: minutes });
  if (hours < 24) return say('settings_backup.full_backup.hr_ago', { n: hours });
  return say('sync.time.days_ago_long', { count: Math.round(hours / 24) });
}

/** Returns how long ago something was, from a week on its date, or the empty text if there is no time. */
export function formatLastSyncedAgo(
  time: number | null | undefined,
  now: number,
  say: Say,
  dateText: (date: DateKey) => string,
): string {
  if (!time) return '';
  const passed = now - time;
  const age = ageOf(passed);
  if (passed < MINUTE / 2) return say('sync.time.just_now');
  if (age.unit !== 'days') return agoText(age, say);
  if (age.count >= 7) return dateText(localDateStr(new Date(time)));
  return age.count === 1 ? say('sync.time.yesterday') : agoText(age, say);
}

/** Returns how long ago a time was that a server has stored, in whole words. */
export function formatLinkedAgo(time: string | null | undefined, now: number, say: Say): string {
  if (!time) return '';
  const passed = now - Date.parse(time);
  if (passed < 2 * MINUTE) return say('sync.time.just_now');
  const { unit, count } = ageOf(passed);
  return say(`sync.time.${unit as 'minutes'}_ago_long`, { count });
}
