import type { StoredSettings } from '@/app/settings/table';
import { usualSettings } from '@/app/settings/usual';
import { addDays } from '@/domain/dates';
import { readingsBySource } from '@/domain/readings';
import type { DateKey, Fast } from '@/domain/records';
import type { LoggedDay, RemindedPerson } from '@/domain/reminders';
import { NOBODY } from '../accounts';
import type { Context } from '../context';
import { blankDay } from '../days';
import { dayEnergyOf } from '../energy';
import { today, zoneOf } from '../person-day';
import { voiceIn } from '../texts';

/**
 * Returns all settings of somebody, with defaults for those that they never chose. On a server
 * without accounts, devices don't store their settings here. They only send those that this server
 * needs, for reminders and for watches, each as one setting.
 */
export function settingsOf({ settings }: Context, owner: number): StoredSettings {
  const { reminders, watches, ...own } = settings.all(owner);
  const chosen = {
    ...own,
    ...(owner === NOBODY && { ...(watches as object), ...(reminders as object) }),
  };
  const known = Object.entries(chosen).filter(([, value]) => value !== null);
  return { ...usualSettings, ...Object.fromEntries(known) };
}

function once<Value>(read: () => Value): () => Value {
  let known: { value: Value } | undefined;
  return () => (known ??= { value: read() }).value;
}

/**
 * Returns what the rules for reminders can ask about somebody. Everything is read when it is first
 * asked for, and only once.
 */
export function personOf(context: Context, owner: number, wishes: StoredSettings): RemindedPerson {
  const { days, wellness, records } = context;
  const now = today(context, owner);
  const read = new Map<DateKey, LoggedDay>();
  return {
    wishes,
    timezone: zoneOf(context, owner),
    voice: voiceIn(wishes.language),
    day(date) {
      const day = read.get(date) ?? days.get(owner, date) ?? blankDay(date);
      read.set(date, day);
      return day;
    },
    readings: once(() =>
      readingsBySource(wellness.between(owner, addDays(now, -8), addDays(now, 1))),
    ),
    calorieGoal(date) {
      const { base, earned } = dayEnergyOf(context, owner, date, wishes);
      return base + earned;
    },
    fasts: once(() => records.fasts.list(owner, '$.end_at IS NULL') as unknown as Fast[]),
  };
}
