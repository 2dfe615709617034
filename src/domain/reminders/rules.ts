/*
 * Decides when each timed reminder is due and what it says. RULES holds one entry for each kind:
 * whether the person wants it, its times on a date, possibly how many minutes earlier it comes,
 * and a function for the message. The index of a time in that list is the `place` handed to the
 * message, which is how a meal reminder knows its meal. The message functions look at the person's
 * day, wishes and readings when called and word the result through `voice`. Null means that there
 * is nothing left to remind of.
 */
import { positiveOr, roundTo } from '../arithmetic';
import { digestDay } from '../day-digest';
import { addDays, noonOf } from '../dates';
import { goalValueForDate } from '../goals';
import { mealTimeOf } from '../meal-times';
import { Nutrition } from '../nutrition';
import { readingOf } from '../readings';
import type { DateKey } from '../records';
import { datesBetween } from '../series';
import { joinTime, readTime } from '../time-text';
import { WATER_UNITS, waterFromMl, waterTotal } from '../water';
import { sleepMinutesText } from '../wellness/metric-value';
import { USUAL_SLEEP } from '../wellness/sleep-debt';
import { type RemindedPerson, weightOn, type Wishes } from './person';
import { weekLines } from './week';

export interface ReminderText {
  title: string;
  body: string;
}

export type TimedKind = 'water' | 'meal' | 'weighIn' | 'windDown' | 'bedtime' | 'week';

/** A reminder that comes at certain times, if there is something to say. */
interface Rule {
  isOn: (wishes: Wishes) => boolean;
  /** Times of day, such as "08:30". */
  times: (wishes: Wishes, date: DateKey) => readonly string[];
  /** How many minutes before each time it comes. */
  ahead?: (wishes: Wishes) => number;
  /**
   * Returns the message, or null if it isn't needed any more. `place` is the number of its time on
   * that day.
   */
  message: (person: RemindedPerson, date: DateKey, place: number) => ReminderText | null;
}

/**
 * Both limits are minutes after midnight, and both can be a reminder's time.
 */
const WATER_FROM = 8 * 60;
const WATER_TO = 22 * 60;

/** In minutes. A shorter stored interval is taken to be a mistake. */
const SHORTEST = 15;

/**
 * Spreads the times evenly from 08:00. A step of 120 gives 840 / 120 + 1 = 8 times, the last at
 * 22:00. A step of 90 gives 10, the last at 21:30, since the next would fall after the end.
 */
function waterTimes({ notifWaterInterval }: Wishes): string[] {
  const chosen = Math.round(positiveOr(0, notifWaterInterval));
  // The lower limit also keeps the division below away from a step of 0.
  const step = chosen < SHORTEST ? 120 : chosen;
  const count = Math.floor((WATER_TO - WATER_FROM) / step) + 1;
  return Array.from({ length: count }, (_, place) => {
    const minutes = WATER_FROM + place * step;
    return joinTime(Math.floor(minutes / 60), minutes % 60);
  });
}

function water({ wishes, day, voice }: RemindedPerson, date: DateKey): ReminderText | null {
  const { say, nameOf, number } = voice;
  const { waterUnit } = wishes;
  // Both are in millilitres, so the goal is checked before any rounding for display. A goal that
  // is missing or not a number becomes 0, which stands for no goal.
  const [drunk, goal] = [waterTotal(day(date).water), Number(wishes.waterGoalMl) || 0];
  if (goal > 0 && drunk >= goal) return null;
  const unit = nameOf('units', WATER_UNITS[waterUnit].label);
  const amount = (ml: number) => `${number(waterFromMl(ml, waterUnit))} ${unit}`;
  const title = say('reminders.water.title');
  if (goal <= 0) return { title, body: say('reminders.water.any') };
  return {
    title,
    body: drunk
      ? say('reminders.water.so_far', { drunk: amount(drunk), goal: amount(goal) })
      : say('reminders.water.first', { goal: amount(goal) }),
  };
}

function meal(person: RemindedPerson, date: DateKey, place: number): ReminderText | null {
  const { say, nameOf, number } = person.voice;
  const { mealNames, energyUnit } = person.wishes;
  const day = person.day(date);
  // An entry without a meal number belongs to the first meal, 0.
  const isLogged = day.items.some((item) => Number(item.meal ?? 0) === place);
  if (isLogged || day.completed_at || day.completed_meals?.includes(place)) return null;
  const { kcal } = digestDay(day);
  // While nothing with calories is logged, `left` stays 0, so the general text is used instead of
  // offering the whole goal. With a goal of 2000, 1400 eaten leaves 600; 2100 gives −100 and the
  // general text again.
  const left = kcal > 0 ? person.calorieGoal(date) - kcal : 0;
  const { value, unit } = Nutrition.displayEnergy(left, energyUnit);
  const name = String(mealNames[place] ?? '');
  // An unnamed meal is called by its number, counted from 1.
  const called = name ? nameOf('meals', name) : say('diary.meal_of_number', { n: place + 1 });
  return {
    title: say('reminders.meal.title', { meal: called }),
    body:
      left > 0
        ? say('reminders.meal.left', { value: number(value), unit: nameOf('units', unit) })
        : say('reminders.meal.any'),
  };
}

function weighIn(person: RemindedPerson, date: DateKey): ReminderText | null {
  if (weightOn(person, date)) return null;
  const { say, nameOf, number } = person.voice;
  // The nearest day comes first, so that `find` gives the latest weight of the past week. For
  // 2026-03-08 the search runs from 03-07 back to 03-01.
  const before = datesBetween(addDays(date, -7), addDays(date, -1)).reverse();
  const last = before.map((one) => weightOn(person, one)).find(Boolean);
  const unit = nameOf('units', person.wishes.weightUnit, last ?? undefined);
  return {
    title: say('reminders.weigh_in.title'),
    body: last
      ? say('reminders.weigh_in.last', { weight: `${number(roundTo(last, 1))} ${unit}` })
      : say('reminders.weigh_in.any'),
  };
}

/** A night counts as short if it is this many minutes below the goal. */
const SHORT = 60;

function bedtime({ wishes, readings, voice }: RemindedPerson, date: DateKey): ReminderText {
  const { say } = voice;
  // A bedtime after midnight belongs to the end of the day before.
  const isEarly = readTime(wishes.notifBedtimeTime)! < '12:00';
  // For a bedtime of "00:30", the reminder dated 6 March uses the goal and the sleep of 5 March.
  const today = isEarly ? addDays(date, -1) : date;
  const goal = goalValueForDate(wishes.goals.sleep_duration_min, today) || USUAL_SLEEP;
  const slept = readingOf(readings(), today, 'sleep_duration_min');
  // With a goal of 480 minutes, 420 is short and 421 isn't. Without a reading the general text
  // with the goal is used.
  const isShort = wishes.notifBedtimeSmart && slept && slept <= goal - SHORT;
  return {
    title: say('reminders.bedtime.title'),
    body: isShort
      ? say('reminders.bedtime.short_night', { time: sleepMinutesText(slept, say) })
      : say('reminders.bedtime.any', { time: sleepMinutesText(goal, say) }),
  };
}

function week(person: RemindedPerson, date: DateKey): ReminderText | null {
  const lines = weekLines(person, date);
  const title = person.voice.say('reminders.week.title');
  return lines.length ? { title, body: lines.join(' · ') } : null;
}

export const RULES: Record<TimedKind, Rule> = {
  water: { isOn: (wishes) => wishes.notifWaterReminders, times: waterTimes, message: water },
  meal: {
    isOn: (wishes) => wishes.notifMealReminders,
    // There is one time for each meal name, in the same order, so `place` fits both lists.
    times: ({ mealNames, notifMealTimes }) =>
      mealNames.map((_, place) => mealTimeOf(notifMealTimes, place)),
    message: meal,
  },
  weighIn: {
    isOn: (wishes) => wishes.notifWeighIn,
    times: ({ notifWeighInTime }) => [notifWeighInTime],
    message: weighIn,
  },
  windDown: {
    isOn: (wishes) => wishes.notifBedtime && wishes.notifBedtimeWindDown,
    times: ({ notifBedtimeTime }) => [notifBedtimeTime],
    // The fallback of 30 must be the same here and in the title, or the text would announce
    // another time than the one kept. A bedtime of 22:30 then gives a reminder at 22:00.
    ahead: ({ notifBedtimeWindDownMin }) => positiveOr(30, notifBedtimeWindDownMin),
    message: ({ wishes, voice: { say } }) => ({
      title: say('reminders.wind_down.title', {
        minutes: positiveOr(30, wishes.notifBedtimeWindDownMin),
      }),
      body: say('reminders.wind_down.body'),
    }),
  },
  bedtime: {
    isOn: (wishes) => wishes.notifBedtime,
    times: ({ notifBedtimeTime }) => [notifBedtimeTime],
    message: bedtime,
  },
  week: {
    isOn: (wishes) => wishes.notifWeeklySummary,
    // `getDay` counts from 0 for Sunday, so 2026-03-05, a Thursday, matches a stored 4. Other days
    // get no time at all.
    times: ({ weeklySummaryDay, weeklySummaryTime }, date) =>
      noonOf(date).getDay() === Number(weeklySummaryDay) ? [weeklySummaryTime] : [],
    message: week,
  },
};
