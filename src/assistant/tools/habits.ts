/*
 * Answers the model's questions about what the person keeps beside the daily diary: saved meals,
 * goals, fasts and learned energy use. The tools only read, and they reshape stored records into
 * small reports so that the model needn't work out totals or durations itself. Whatever depends on
 * the current time is computed at the call, which is why a running fast is reported apart from the
 * ended ones.
 */
import { settings } from '@/app/settings';
import { ZvApi } from '@/data/api';
import { getActiveFast, getFasts } from '@/data/api/fasts';
import { getAdaptiveTdee } from '@/data/api/goals';
import { calorieGoalOf } from '@/day';
import { roundTo } from '@/domain/arithmetic';
import { daysSaid } from '@/domain/assistant/arguments';
import { reportMeal } from '@/domain/assistant/day-report';
import { fastingStats, goalHoursOf, hoursOf, isEnded, isReached } from '@/domain/fasting';
import { nutrientGoal } from '@/domain/goals';
import type { Fast } from '@/domain/records';
import { foldSearchText } from '@/domain/search';
import { now } from '@/platform/clock';
import { todaysDate } from '../today';
import { fields, number, orSay, text, type Tool } from './tool';

/**
 * The description of `query` names this number to the model as well, so change both.
 */
const MOST_MEALS = 50;

export const get_meals: Tool = {
  description:
    'The saved meals and recipes, each with its items (portions, quantities, item notes), totals (calories, macros) and notes. Use it for a saved meal that the user names ("my usual breakfast") or for ideas based on meals they logged before.',
  parameters: fields({
    query: text('Optional case-insensitive name filter. Omit to return all (capped at 50).'),
  }),
  async run({ query }) {
    const [meals, recipes] = await orSay(
      'Could not load meals library',
      Promise.all([ZvApi.getMeals(), ZvApi.getRecipes()]),
    );
    // The query and the names are folded in the same way, or they could not be compared. A blank
    // query matches every name, because every text contains the empty one.
    const wanted = foldSearchText(query).trim();
    // Meals stand before recipes, and this order decides what the cap cuts off: of 45 meals and 20
    // recipes, all the meals but only 5 recipes are reported.
    const found = [
      ...meals.map((meal) => ({ meal, kind: 'meal' as const })),
      ...recipes.map((meal) => ({ meal, kind: 'recipe' as const })),
    ].filter(({ meal }) => foldSearchText(meal.name).includes(wanted));
    const reports = found.slice(0, MOST_MEALS).map(({ meal, kind }) => reportMeal(meal, kind));
    // `count` is taken before the cap, so in that example it says 65 beside 50 reports, and the
    // model can tell that there is more.
    return { count: found.length, meals: reports };
  },
};

export const get_goals: Tool = {
  description:
    "The user's nutrition and wellness goals: calorie, macro and other nutrient targets. `today` is what each comes to today: percentages as grams, and the calorie goal as the diary shows it.",
  parameters: fields({}),
  async run() {
    const [date, goals] = [todaysDate(), settings.goals.get()];
    // Loaded once for all goals, since the other nutrients may depend on the day's energy as well.
    const energy = await calorieGoalOf(date);
    // Calories earned by activity are added to the base: 2000 and 300 earned give 2300. The other
    // goals are worked out from the day's energy by `nutrientGoal`.
    const goalOfToday = (id: string) =>
      id === 'calories' ? energy.base + energy.earned : nutrientGoal(goals, id, date, energy);
    // Each goal keeps its stored fields, so the model sees both the setting, such as a percentage,
    // and what it comes to today.
    return Object.fromEntries(
      Object.entries(goals).map(([id, goal]) => [id, { ...goal, today: goalOfToday(id) }]),
    );
  },
};

/**
 * A fast that hasn't ended gets null for its duration and for `met_goal`. False would tell the
 * model that the goal was missed while it can still be reached.
 */
const reportFast = (fast: Fast) => ({
  start_at: fast.start_at,
  end_at: fast.end_at,
  duration_hours: isEnded(fast) ? roundTo(hoursOf(fast, now()), 1) : null,
  goal_hours: fast.goal_hours,
  met_goal: isEnded(fast) ? isReached(fast, now()) : null,
});

export const get_fasting_history: Tool = {
  description:
    'The last N completed fasts (start_at, end_at, duration_hours, goal_hours, met_goal) with average duration, longest fast, current daily streak, longest streak and count. Use it for questions about fasting performance. Returns an empty list if fasting is disabled or no fasts are logged.',
  parameters: fields({ days: number('How many days of history to return (default 30, max 365).') }),
  async run({ days }) {
    // Both are loaded together, and either failure ends the call: statistics without the running
    // fast could report a wrong streak.
    const [fasts, running] = await orSay(
      'Could not load fasting history.',
      Promise.all([getFasts(daysSaid(days, 30, 365)), getActiveFast()]),
    );
    // An answer without an id counts as no running fast. Then `active_fast` is null and the
    // statistics are made without one.
    const active = running?.id ? running : null;
    return {
      active_fast: active && {
        start_at: active.start_at,
        goal_hours: goalHoursOf(active),
        elapsed_hours: roundTo(hoursOf(active, now()), 1),
      },
      stats: fastingStats(fasts, active, now()),
      history: fasts.map(reportFast),
    };
  },
};

export const get_adaptive_tdee: Tool = {
  description:
    'The learned total daily energy expenditure, computed from 35 days of weight trend × calorie intake using linear regression. Returns { ready, tdee, trendKgPerWeek, confidence, weightSource, daysAvailable, daysRequired }. Use it for questions about the actual calorie burn, the learned expenditure, the weight trend or whether a fixed goal still fits. When `ready` is false, tell the user how close they are.',
  parameters: fields({}),
  // The result is passed on unchanged, so the fields that the description lists have to be those
  // of `getAdaptiveTdee`.
  run: () => orSay('Could not load adaptive TDEE.', getAdaptiveTdee()),
};
