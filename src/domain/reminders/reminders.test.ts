/*
 * Checks which reminders `remindersBetween` gives for one local day, at which times and with which
 * words. `person` lays a test's settings and logged days over the usual ones, and `told` turns the
 * resulting reminders into lines of time, title and body. The tests compare these lines, so they
 * depend on the translated texts and on the usual settings as well as on the rules.
 */
import { get } from 'svelte/store';
import { expect, test } from 'vitest';
import { usualSettings } from '@/app/settings/usual';
import { named, translate } from '@/i18n';
import { addDays } from '../dates';
import type { WellnessByDate } from '../readings';
import { makeLists, type DateKey, type DiaryItem } from '../records';
import { momentIn } from '../zoned-time';
import { remindersBetween, type LoggedDay, type RemindedPerson, type Wishes } from '.';

const blank = (date: DateKey): LoggedDay => ({ date, ...makeLists(() => []), body_stats: {} });
const eaten = (meal: number, calories: number) =>
  ({ uuid: `${meal}`, meal, name: 'Soup', quantity: 1, nutrition: { calories } }) as DiaryItem;

/**
 * A date that is missing in `days` gives a blank day. `fitbit` is taken out of the overrides
 * because it reaches the rules only through `readings`.
 */
function person(
  wishes: Partial<Wishes>,
  days: Record<DateKey, Partial<LoggedDay>> = {},
  { fitbit, ...more }: Partial<RemindedPerson> & { fitbit?: WellnessByDate } = {},
): RemindedPerson {
  return {
    timezone: 'America/Los_Angeles',
    voice: { say: translate, nameOf: get(named), number: String },
    day: (date) => ({ ...blank(date), ...days[date] }),
    readings: () => ({ fitbit }),
    calorieGoal: () => 2000,
    fasts: () => [],
    ...more,
    wishes: { ...usualSettings, weightUnit: 'kg', ...wishes },
  };
}

/** Returns the reminders of a day, with the times in the person's time zone. */
function told(date: DateKey, who: RemindedPerson): string[] {
  // Both midnights are looked up in the person's zone, since a day lasts 23 or 25 hours when the
  // clocks change.
  const [from, to] = [date, addDays(date, 1)].map((day) =>
    Date.parse(momentIn(who.timezone, day, '00:00')!),
  );
  // Swedish writes the time with 24 hours and two digits, such as "07:00".
  const clock = new Intl.DateTimeFormat('sv', { timeZone: who.timezone, timeStyle: 'short' });
  // `remindersBetween` leaves out its start and includes its end. One millisecond less on both
  // sides puts a reminder at midnight into the day that begins then.
  return remindersBetween(from! - 1, to! - 1, who).map(
    ({ at, title, body }) => `${clock.format(at)} ${title} ${body}`,
  );
}

const ALL = {
  notifWaterReminders: true,
  notifWaterInterval: 180,
  notifMealReminders: true,
  notifWeighIn: true,
  notifBedtime: true,
  notifBedtimeWindDown: true,
  notifWeeklySummary: true,
};

test('reminders of a day come at the right times in Los Angeles', () => {
  // The food is on the day before, so it feeds the weekly summary but doesn't silence a meal
  // reminder of 1 March.
  const week = { '2026-02-28': { items: [eaten(1, 1900)] } };
  expect(told('2026-03-01', person(ALL, week))).toMatchInlineSnapshot(`
    [
      "07:00 ⚖️ Time to step on the scale Best before breakfast.",
      "08:00 💧 Time for some water Your goal for today is 2000 ml.",
      "08:00 🍽️ Breakfast: what did you have? Log it while you remember.",
      "09:00 📊 Your week 1900 kcal a day · Calorie goal kept on 1 of 1 day",
      "11:00 💧 Time for some water Your goal for today is 2000 ml.",
      "12:00 🍽️ Lunch: what did you have? Log it while you remember.",
      "14:00 💧 Time for some water Your goal for today is 2000 ml.",
      "15:00 🍽️ Snacks: what did you have? Log it while you remember.",
      "17:00 💧 Time for some water Your goal for today is 2000 ml.",
      "18:00 🍽️ Dinner: what did you have? Log it while you remember.",
      "20:00 💧 Time for some water Your goal for today is 2000 ml.",
      "22:00 🌙 Bedtime in 30 min Time to wind down.",
      "22:30 🌙 Time for bed You have 8h of sleep ahead. Good night!",
    ]
  `);
});

/**
 * A Wednesday, hence the `weeklySummaryDay` of 3 in the tests below.
 */
const DAY = '2026-03-04';

// Each row switches on one kind of reminder and gives a reason for its silence. An entry with 0
// kcal still counts as a logged meal, and 2000 ml reaches the goal exactly.
test.each<[string, Partial<Wishes>, Partial<LoggedDay>, WellnessByDate?]>([
  ['has lunch', { notifMealReminders: true, mealNames: ['Lunch'] }, { items: [eaten(0, 0)] }],
  ['skips lunch', { notifMealReminders: true, mealNames: ['Lunch'] }, { completed_meals: [0] }],
  ['has closed the day', { notifMealReminders: true }, { completed_at: '2026-03-04 08:00:00' }],
  [
    'drinks enough',
    { notifWaterReminders: true },
    { water: [{ uuid: '', amount: 2000, time: '' }] },
  ],
  ['types a weight', { notifWeighIn: true }, { body_stats: { weight: 70, weight_unit: 'kg' } }],
  ['uses a scale', { notifWeighIn: true }, {}, { [DAY]: { weight_kg: 70 } }],
  ['logs nothing all week', { notifWeeklySummary: true, weeklySummaryDay: 3 }, {}],
  ['has typed no time', { notifWeighIn: true, notifWeighInTime: '' }, {}],
])('there is no reminder for somebody who %s', (_, wishes, day, fitbit) => {
  expect(told(DAY, person(wishes, { [DAY]: day }, { fitbit }))).toEqual([]);
});

test('odd settings for reminders are understood, or switch only their own reminder off', () => {
  const odd = {
    notifMealReminders: true,
    mealNames: ['', 7],
    notifMealTimes: ['7:00', null],
    notifWaterReminders: true,
    notifWaterInterval: 1.5,
    notifWeighIn: true,
    notifWeighInTime: 'noon',
    notifBedtime: true,
    goals: null,
  } as unknown as Partial<Wishes>;
  // Sixteen UTF-16 units hold the time, the emoji with its invisible variation selector, and six
  // characters of the title.
  const times = told(DAY, person(odd)).map((line) => line.slice(0, 16));
  expect(times.filter((line) => line.includes('💧'))).toHaveLength(8);
  // The weigh-in at "noon" and the bedtime with `goals` null are missing here, while the meals
  // stay. An empty name becomes "Meal 1", and the time null gives 12:00.
  expect(times.filter((line) => !line.includes('💧'))).toEqual([
    '07:00 🍽️ Meal 1',
    '12:00 🍽️ 7: wha',
  ]);
});

test('reminders name the figure that matters', () => {
  const lunch = { notifMealReminders: true, mealNames: ['Toast', 'Lunch'] };
  // 900 minutes are 15 hours, so only the drink at 08:00 is left.
  const drinks = {
    ...lunch,
    notifWaterReminders: true,
    notifWaterInterval: 900,
    notifWeighIn: true,
  };
  const days = {
    [DAY]: { items: [eaten(0, 600)], water: [{ uuid: '', amount: 750, time: '' }] },
    '2026-03-01': { body_stats: { weight: 72.418, weight_unit: 'kg' } },
  };
  // Toast is logged and gets no line. Its 600 kcal leave 2000 − 600 = 1400 for lunch, and the
  // weight comes from three days earlier.
  expect(told(DAY, person(drinks, days))).toEqual([
    '07:00 ⚖️ Time to step on the scale Last time it was 72.4 kg.',
    '08:00 💧 Time for some water 750 ml of 2000 ml so far today.',
    '12:00 🍽️ Lunch: what did you have? Log it while you remember. You have 1400 kcal left today.',
  ]);
});

const night = (minutes: number, wishes: Partial<Wishes> = {}, date = DAY) =>
  person(
    { notifBedtime: true, notifBedtimeWindDown: true, ...wishes },
    {},
    { fitbit: { [date]: { sleep_duration_min: minutes } } },
  );

test('the reminder to go to bed names a short night, also after midnight', () => {
  const short = 'You only slept 7h last night. Sleep well tonight!';
  const any = 'You have 8h of sleep ahead. Good night!';
  // Index 1 is the bedtime, because the wind-down comes 30 minutes before it. 420 minutes still
  // count as short, 421 don't.
  expect(told(DAY, night(420))[1]).toBe(`22:30 🌙 Time for bed ${short}`);
  expect(told(DAY, night(421))[1]).toContain(any);
  expect(told(DAY, night(420, { notifBedtimeSmart: false }))[1]).toContain(any);
  // Bedtime at 00:15 on 4 March ends the evening of 3 March, so the sleep stored under 3 March
  // counts. The wind-down at 23:45 already belongs to the next bedtime.
  const late = night(420, { notifBedtimeTime: '00:15' }, '2026-03-03');
  expect(told(DAY, late)).toEqual([
    `00:15 🌙 Time for bed ${short}`,
    '23:45 🌙 Bedtime in 30 min Time to wind down.',
  ]);
});

// In March 2:30 doesn't exist and the reminder moves to 03:00. In October 2:30 comes twice, but
// the list may hold only one line.
test.each([
  ['2026-03-29', '03:00'],
  ['2026-10-25', '02:30'],
])(
  'on %s, when Berlin changes its clocks, somebody who weighs in at 2:30 gets one reminder',
  (date, time) => {
    const early = { notifWeighIn: true, notifWeighInTime: '02:30' };
    const berliner = person(early, {}, { timezone: 'Europe/Berlin' });
    expect(told(date, berliner)).toEqual([expect.stringMatching(`^${time} `)]);
  },
);

test('the weekly summary uses only days with data', () => {
  const weight = (kg: number) => ({ body_stats: { weight: kg, weight_unit: 'kg' } });
  // The week runs from 25 February to 3 March, so the 9000 kcal fall outside. The rest gives (1900
  // + 2600) / 2 = 2250, and the weight goes from 72.4 to 71.9.
  const days = {
    '2026-02-24': { items: [eaten(0, 9000)] },
    '2026-02-25': { items: [eaten(0, 1900)], ...weight(72.4) },
    '2026-02-27': { items: [eaten(0, 2600)], ...weight(73) },
    '2026-03-03': weight(71.9),
  };
  const fitbit = {
    '2026-03-01': { steps: 9000, sleep_duration_min: 420 },
    '2026-03-03': { steps: 7000 },
  };
  const wishes = { notifWeeklySummary: true, weeklySummaryDay: 3 };
  expect(told(DAY, person(wishes, days, { fitbit }))).toEqual([
    '09:00 📊 Your week 2250 kcal a day · 8000 steps a day · 7h of sleep a night · Calorie goal kept on 1 of 2 days · Weight −0.5 kg',
  ]);
});
