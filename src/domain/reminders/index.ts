import { addDays } from '../dates';
import { goalMoment, goalOf } from '../fasting';
import type { DateKey } from '../records';
import { datesBetween } from '../series';
import { dateIn, momentIn } from '../zoned-time';
import type { Person, Wishes } from './person';
import { RULES, type Message, type TimedKind } from './rules';

export type { LoggedDay, Person, Wishes } from './person';
export type { Message } from './rules';

export interface Reminder extends Message {
  kind: TimedKind | 'fast';
  date: DateKey;
  /** The number of the reminder among those of its kind on this day. */
  place: number;
  /** When it is due, in milliseconds. */
  at: number;
}

const MINUTE = 60_000;

function timedOn(person: Person, date: DateKey, isAsked: (at: number) => boolean): Reminder[] {
  const { wishes, timezone } = person;
  const kinds = Object.keys(RULES) as TimedKind[];
  return kinds.flatMap((kind) => {
    const { isOn, times, ahead, message } = RULES[kind];
    if (!isOn(wishes)) return [];
    return times(wishes, date).flatMap((time, place) => {
      // If the setting isn't a time of day, nothing is due.
      const moment = Date.parse(momentIn(timezone, date, time) ?? '');
      const at = moment - (ahead?.(wishes) ?? 0) * MINUTE;
      const said = isAsked(at) && message(person, date, place);
      return said ? [{ ...said, kind, date, place, at }] : [];
    });
  });
}

function ofFasts({ wishes, timezone, fasts, voice }: Person): Reminder[] {
  if (!wishes.fastingEnabled || !wishes.fastingNotifyOnGoal) return [];
  return fasts().map((fast, place) => {
    const at = goalMoment(fast).getTime();
    const hours = goalOf(fast).toFixed(1);
    return {
      title: voice.say('fasting.goal_reached'),
      body: voice.say('fasting.goal_reached_message', { hours }),
      kind: 'fast',
      date: dateIn(timezone, at),
      place,
      at,
    };
  });
}

/**
 * Returns the reminders that are due after one moment and up to another, in order. If something was
 * logged already, its reminder is left out.
 */
export function remindersBetween(after: number, until: number, person: Person): Reminder[] {
  const isAsked = (at: number) => at > after && at <= until;
  const { timezone } = person;
  // For somebody who goes to bed after midnight, the bedtime reminder belongs to the day before.
  const dates = datesBetween(dateIn(timezone, after), addDays(dateIn(timezone, until), 1));
  return [
    ...dates.flatMap((date) => timedOn(person, date, isAsked)),
    ...ofFasts(person).filter(({ at }) => isAsked(at)),
  ].sort((a, b) => a.at - b.at);
}

/** Whether any reminder that depends on the time is on. */
export const isReminded = (wishes: Wishes): boolean =>
  Object.values(RULES).some(({ isOn }) => isOn(wishes));
