import { roundTo } from '../arithmetic';
import { addDays } from '../dates';
import { goalHoursOf, goalMoment } from '../fasting';
import { MINUTE } from '../lengths-of-time';
import type { DateKey } from '../records';
import { datesBetween } from '../series';
import { readTime } from '../time-text';
import { dateIn, momentIn } from '../zoned-time';
import type { RemindedPerson, Wishes } from './person';
import { type ReminderText, RULES, type TimedKind } from './rules';

export type { LoggedDay, RemindedPerson, Wishes } from './person';
export type { ReminderText } from './rules';

export interface Reminder extends ReminderText {
  kind: TimedKind | 'fast';
  date: DateKey;
  /** The number of the reminder among those of its kind on this day. */
  place: number;
  /** Identifies the reminder within its date. It stays the same if the person's time zone changes. */
  name: string;
  /** When it is due, in milliseconds. */
  at: number;
}

type IsAsked = (at: number) => boolean;
const KINDS = Object.keys(RULES) as TimedKind[];

function ofKind(
  kind: TimedKind,
  person: RemindedPerson,
  date: DateKey,
  isAsked: IsAsked,
): Reminder[] {
  const { wishes, timezone } = person;
  const { isOn, times, ahead, message } = RULES[kind];
  if (!isOn(wishes)) return [];
  return times(wishes, date).flatMap((stored, place) => {
    const time = readTime(stored);
    if (!time) return [];
    const moment = Date.parse(momentIn(timezone, date, time) ?? '');
    const at = moment - (ahead?.(wishes) ?? 0) * MINUTE;
    const said = isAsked(at) && message(person, date, place);
    return said ? [{ ...said, kind, date, place, at, name: `${kind} ${place} ${time}` }] : [];
  });
}

function timedOn(person: RemindedPerson, date: DateKey, isAsked: IsAsked): Reminder[] {
  return KINDS.flatMap((kind) => {
    try {
      return ofKind(kind, person, date, isAsked);
    } catch (error) {
      // An invalid setting must not stop the other reminders.
      console.warn(`[reminders] no ${kind}:`, (error as Error).message);
      return [];
    }
  });
}

function ofFasts({ wishes, timezone, fasts, voice }: RemindedPerson, isAsked: IsAsked): Reminder[] {
  if (!wishes.fastingEnabled || !wishes.fastingNotifyOnGoal) return [];
  return fasts().flatMap((fast, place) => {
    const at = goalMoment(fast).getTime();
    if (!isAsked(at)) return [];
    const hours = voice.number(roundTo(goalHoursOf(fast), 1), 1);
    return {
      title: voice.say('fasting.goal_reached'),
      body: voice.say('fasting.goal_reached_message', { hours }),
      kind: 'fast',
      date: dateIn(timezone, at),
      place,
      at,
      name: `fast ${fast.id}`,
    };
  });
}

/**
 * Returns the reminders that are due after one moment and up to another, in order. If something was
 * logged already, its reminder is left out. The goals of fasts are included from `fastsAfter` on, because
 * the server may learn of a fast late.
 */
export function remindersBetween(
  after: number,
  until: number,
  person: RemindedPerson,
  fastsAfter = after,
): Reminder[] {
  const isAsked = (at: number) => at > after && at <= until;
  const { timezone } = person;
  // For somebody who goes to bed after midnight, the bedtime reminder belongs to the day before.
  const dates = datesBetween(dateIn(timezone, after), addDays(dateIn(timezone, until), 1));
  return [
    ...dates.flatMap((date) => timedOn(person, date, isAsked)),
    ...ofFasts(person, (at) => at > fastsAfter && at <= until),
  ].sort((a, b) => a.at - b.at);
}

/** Whether any reminder that depends on the time is on. */
export const isReminded = (wishes: Wishes): boolean =>
  Object.values(RULES).some(({ isOn }) => isOn(wishes));
