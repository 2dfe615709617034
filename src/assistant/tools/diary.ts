/*
 * Lets the model look into the diary: one day in detail, the activities of a range, or averages
 * and streaks over the whole history. The details are requested for the dates asked, while
 * averages and streaks are computed here from the digests of all days, in which today is read
 * afresh. The descriptions tell the model which tool fits which question, so they are part of the
 * behaviour and have to agree with the code. An error thrown here reaches the model as `error`
 * through `runTool`.
 */
import { ZvApi } from '@/data/api';
import { dateToRead, daysSaid } from '@/domain/assistant/arguments';
import { reportActivity, reportDay } from '@/domain/assistant/day-report';
import { averagesOf, streakOf } from '@/domain/assistant/history';
import { wholeDay } from '@/domain/day';
import { allDays, todaysDate, unitsSaid } from '../today';
import { mealNames } from '../words';
import { dateRange, fields, number, orSay, text, type Tool } from './tool';

export const get_diary: Tool = {
  description:
    'The food diary for ONE specific date only: meals and items (portions, quantities, brand, item notes), the nutrition breakdown (calories, protein, carbs, fat), body stats with explicit `weight_unit` / `length_unit` so you don\'t guess, water in ml, the free-text day notes and the manually logged activities of that day. DO NOT use it for streaks, "how many days" questions, the start of tracking, counts of consecutive days or any multi-day aggregate: use get_logging_streak and get_diary_averages for those. This tool is for a single calendar date only.',
  parameters: fields({ date: text('Date (YYYY-MM-DD)') }, 'date'),
  async run(args) {
    const date = dateToRead(args, 'date');
    // The activities are an extra: if they fail, null goes into the report and the day is told all
    // the same. The diary itself is what was asked for, so its failure ends the call.
    const [day, activities] = await Promise.all([
      orSay('Could not load diary', ZvApi.getDiaryDate(date)),
      ZvApi.getActivity(date).catch(() => null),
    ]);
    // The names of the meals and the units are read at the time of the call, so a change in the
    // settings shows in the next answer.
    return reportDay(wholeDay(date, day), activities, mealNames(), unitsSaid());
  },
};

export const get_diary_averages: Tool = {
  description:
    'Average daily intake over the last N days (calories, protein, carbs, fat, water), the days logged against the window (consistency %) and the weight change over it. Use it to compare intake with goals and for evidence-based goal adjustment suggestions. Streak check: if days_logged equals period_days, the user has logged every day in that window; expand the period to find where the streak breaks.',
  parameters: fields(
    {
      days: number(
        'Length of the window in days: 7, 14, 28 or 42 for ordinary averages; 90, 180, 365, 730 or 3650 for streak checks and long histories. Capped at 3650 (10 years).',
      ),
    },
    'days',
  ),
  async run({ days }) {
    const known = await orSay('Could not compute diary averages.', allDays());
    // The description promises the cap of 3650 days to the model, so the two have to be changed
    // together.
    return averagesOf(known, todaysDate(), daysSaid(days, 28, 3650));
  },
};

export const get_logging_streak: Tool = {
  description:
    "The current streak of consecutive days on which the diary holds ANY content (food items, water, body stats or day notes), walking back from today, or from yesterday when today is not yet logged so an ongoing day isn't penalized. THE tool for every streak question; DO NOT use get_diary_averages with a huge window instead. Returns { streak_days, streak_start, streak_end, today_logged }. streak_days=0 when the most recent logging was 2+ days ago.",
  parameters: fields({}),
  // Because today is read afresh for `allDays`, something just logged on another device already
  // counts towards the streak.
  run: async () => streakOf(await orSay('Could not compute streak', allDays()), todaysDate()),
};

export const get_activity_log: Tool = {
  description:
    "The manually logged entries of the diary's Activity section (separate from wearable workouts, which are get_workouts): name, kcal burned, duration_min, distance, source, date.",
  parameters: dateRange,
  async run(args) {
    // Checked before anything is requested. An empty text counts as missing too.
    if (!args.from || !args.to) throw new Error('from and to dates required');
    // The dates are converted outside `orSay`, so an error about a date keeps its own words
    // instead of being reported as a failed load.
    const asked = ZvApi.getActivityRange(dateToRead(args, 'from'), dateToRead(args, 'to'));
    const entries = await orSay('Could not load activities', asked);
    // The entries of several days come in one flat list, so each has to carry its own date.
    return entries.map((entry) => ({ date: entry.date, ...reportActivity(entry) }));
  },
};
