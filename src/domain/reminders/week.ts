/*
 * Writes the lines of the weekly summary from a person's diary, readings and weights. Each topic
 * becomes a list with one line or none, and spreading these lists into the result drops topics
 * without data while keeping a fixed order. A week without data therefore gives an empty list.
 */
import { mean, roundTo } from '../arithmetic';
import { digestDay } from '../day-digest';
import { addDays } from '../dates';
import { dayStatus } from '../day-status';
import { Nutrition } from '../nutrition';
import { readingOf } from '../readings';
import type { DateKey } from '../records';
import { datesBetween } from '../series';
import { sleepMinutesText } from '../wellness/metric-value';
import { type RemindedPerson, weightOn } from './person';

/** Returns a number with its sign: "−0.4", "+1.2" or "0". */
const signed = (value: number, number: RemindedPerson['voice']['number']) =>
  (value > 0 ? '+' : value < 0 ? '−' : '') + number(Math.abs(value));

/**
 * Sums up the seven days before a date, with a line for each topic that has data: averages of the
 * days with a value, the number of days on which the calorie goal was kept, and the change in
 * weight.
 */
export function weekLines(person: RemindedPerson, date: DateKey): string[] {
  const { voice, wishes, readings, calorieGoal } = person;
  const { say, nameOf, number } = voice;
  // The week ends the day before `date`, so the unfinished day doesn't count.
  const dates = datesBetween(addDays(date, -7), addDays(date, -1));
  // Days without calories are left out, as they would pull the averages down and count as missed
  // goals.
  const eaten = dates.map((one) => digestDay(person.day(one))).filter(({ kcal }) => kcal > 0);
  const isMin = wishes.goals.calories?.isMin;
  const onTarget = eaten.filter(
    (day) => dayStatus(day.date, date, day.kcal, calorieGoal(day.date), isMin) === 'on',
  );
  // `||` drops a reading of 0 as well as a missing one.
  const measured = (metric: string) =>
    dates.flatMap((one) => readingOf(readings(), one, metric) || []);
  const weights = dates.flatMap((one) => weightOn(person, one) ?? []);
  // Compares the first and last weight in order of date, so 80.4 and then 80 give −0.4. A single
  // weight shows no change, but two equal ones give 0 and still get a line.
  const gained = weights.length > 1 ? roundTo(weights.at(-1)! - weights[0]!, 1) : null;

  const line = (values: number[], write: (usual: number) => string) =>
    values.length ? [write(mean(values))] : [];
  return [
    ...line(
      eaten.map(({ kcal }) => kcal),
      (kcal) => {
        const { value, unit } = Nutrition.displayEnergy(kcal, wishes.energyUnit);
        return say('reminders.week.energy', { value: number(value), unit: nameOf('units', unit) });
      },
    ),
    ...line(
      eaten.flatMap(({ proteins }) => proteins || []),
      (grams) => say('reminders.week.protein', { value: number(Math.round(grams)) }),
    ),
    ...line(measured('steps'), (steps) =>
      say('reminders.week.steps', { value: number(Math.round(steps)) }),
    ),
    ...line(measured('sleep_duration_min'), (minutes) =>
      say('reminders.week.sleep', { time: sleepMinutesText(minutes, say) }),
    ),
    ...(eaten.length
      ? [say('reminders.week.goal', { kept: onTarget.length, days: eaten.length })]
      : []),
    ...(gained !== null
      ? [
          say('reminders.week.weight', {
            change: signed(gained, number),
            unit: nameOf('units', wishes.weightUnit, Math.abs(gained)),
          }),
        ]
      : []),
  ];
}
