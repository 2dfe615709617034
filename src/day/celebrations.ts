import { get } from 'svelte/store';
import { notify } from '@/app/notices';
import { getSetting, settings } from '@/app/settings';
import { ZvApi } from '@/data/api';
import { claimCelebration } from '@/data/api/settings';
import { localDateStr } from '@/domain/dates';
import { goalValueForDate } from '@/domain/goals';
import {
  calorieMessage,
  eatenAndDrunk,
  goalMessage,
  reachedGoals,
  stepsMessage,
  withWaterGoal,
} from '@/domain/reached-goals';
import { readingOf } from '@/domain/readings';
import type { DiaryDay, Goals } from '@/domain/records';
import type { Say } from '@/domain/text-key';
import { named, translate } from '@/i18n';
import { writtenOut } from '@/i18n/digits.svelte';
import { now } from '@/platform/clock';
import { calorieGoalOf } from './calorie-goal';

const KEY = '_celebratedToday';
const say: Say = (key, values) => translate(key, writtenOut(values));
const nameOf = (unit: string) => get(named)('units', unit);

interface Celebrated {
  _date: string;
  keys: string[];
}

/** The goals that this device has celebrated on a day. */
function celebratedOn(date: string): string[] {
  try {
    const { _date, keys } = JSON.parse(localStorage.getItem(KEY) ?? '{}') as Partial<Celebrated>;
    return _date === date && Array.isArray(keys) ? keys : [];
  } catch {
    return [];
  }
}

/**
 * Returns whether no device has celebrated this today. It is noted before the server is asked, so that a
 * second call meanwhile does not celebrate, too.
 */
async function isFirst(key: string, claim: string): Promise<boolean> {
  const _date = localDateStr(now());
  const keys = celebratedOn(_date);
  if (keys.includes(key)) return false;
  try {
    localStorage.setItem(KEY, JSON.stringify({ _date, keys: [...keys, key] } satisfies Celebrated));
  } catch {
    // A full storage celebrates once more after a restart.
  }
  return claimCelebration(claim);
}

/** Tells of each goal that today's values have come to, once a day. */
async function checkGoals(goals: Goals, values: Record<string, number | null | undefined>) {
  const date = localDateStr(now());
  const energy = await calorieGoalOf(date);
  for (const reached of reachedGoals(goals, values, date, energy)) {
    const { metric } = reached;
    if (!(await isFirst(`${metric}_${date}`, metric))) continue;
    await notify(
      'notifGoalCelebrations',
      translate('celebrations.goal'),
      goalMessage(reached, say, nameOf),
    );
    if (metric === 'calories' && goals.calories?.max && (await isFirst('cal_max', 'cal_max')))
      await notify(
        'notifCalorieGoal',
        translate('celebrations.calories'),
        calorieMessage(reached, say),
        {
          priority: 6,
        },
      );
  }
}

/** Tells of the day's steps: that they are enough, or at midday that they lag. */
async function checkStepGoal(steps?: number | null, goal?: number | null): Promise<void> {
  if (!steps || !goal) return;
  if (steps >= goal) {
    if (await isFirst('steps_hit', 'steps_hit'))
      await notify(
        'notifStepGoal',
        translate('celebrations.steps'),
        stepsMessage(steps, goal, say),
      );
  } else if (isMidday(now()) && steps < goal / 2 && (await isFirst('steps_midday', 'steps_midday')))
    await notify(
      'notifStepGoal',
      translate('celebrations.steps_midday'),
      stepsMessage(steps, goal, say),
      {
        priority: 4,
      },
    );
}
const isMidday = (moment: Date) => moment.getHours() >= 12 && moment.getHours() < 15;

const MEASURED = ['sleep_duration_min', 'active_minutes', 'distance_km', 'calories_out'];

/** Called after a sync, which may have brought new readings. */
export async function celebrateReadings(): Promise<void> {
  if (!getSetting('notifGoalCelebrations') && !getSetting('notifStepGoal')) return;
  const date = localDateStr(now());
  const readings = await ZvApi.getReadings(date, date);
  const goals = settings.goals.get();
  await checkStepGoal(readingOf(readings, date, 'steps'), goalValueForDate(goals.steps, date));
  const known = MEASURED.map((metric) => [metric, readingOf(readings, date, metric)] as const);
  await checkGoals(goals, Object.fromEntries(known.filter(([, value]) => value)));
}

/** Called after a day was saved. */
export async function celebrateDay(day: DiaryDay): Promise<void> {
  if (day.date !== localDateStr(now())) return;
  if (!getSetting('notifGoalCelebrations') && !getSetting('notifCalorieGoal')) return;
  const goals = withWaterGoal(settings.goals.get(), getSetting('waterGoalMl'));
  await checkGoals(goals, eatenAndDrunk(day));
}
