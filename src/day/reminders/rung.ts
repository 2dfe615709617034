import { addDays, localDateStr } from '@/domain/dates';
import type { Reminder } from '@/domain/reminders';
import { deviceStorage } from '@/platform/browser-storage';

/** Stores the times of the reminders that were planned last, in milliseconds, by date and name. */
const KEY = '_remindersPlanned';

const keyOf = ({ date, name }: Reminder) => `${date} ${name}`;

const plannedBefore = () =>
  Object.entries(deviceStorage.readJson<Record<string, number>>(KEY) ?? {});

/**
 * Leaves out reminders that this phone has shown already. When a person travels west, the same time of day
 * comes twice. `wanted` must hold all reminders that are to be planned.
 */
export function onlyOnce<One extends Reminder>(wanted: readonly One[], now: Date): One[] {
  const moment = now.getTime();
  const yesterday = addDays(localDateStr(now), -1);
  const rung = plannedBefore().filter(([key, at]) => at <= moment && key >= yesterday);
  const known = new Set(rung.map(([key]) => key));
  const left = wanted.filter((one) => one.at <= moment || !known.has(keyOf(one)));
  const next = left.filter(({ at }) => at > moment);
  const planned = [...rung, ...next.map((one) => [keyOf(one), one.at] as const)];
  // If the storage is full, a traveller may be reminded twice.
  deviceStorage.write(KEY, JSON.stringify(Object.fromEntries(planned)));
  return left;
}
