/*
 * Notifies the person when today's values reach their goals. A saved day and a sync each have
 * their own entry point, which first checks the switches and the permission, then collects goals
 * and values and hands them to the shared checks. Before a message is shown, `isFirstToTell` must
 * agree, which keeps repeated saves and syncs from announcing the same thing again.
 */
import { get } from 'svelte/store';
import { notify } from '@/app/notices';
import { canNotify } from '@/app/notices/can-notify';
import { getSetting, settings } from '@/app/settings';
import { reminderSettings } from '@/app/settings/reminding';
import { ZvApi } from '@/data/api';
import { localDateStr } from '@/domain/dates';
import { goalValueForDate } from '@/domain/goals';
import {
  calorieMessage,
  eatenAndDrunk,
  goalMessage,
  reachedGoals,
  withWaterGoal,
} from '@/domain/reached-goals';
import { readingOf } from '@/domain/readings';
import type { DiaryDay, Goals } from '@/domain/records';
import { stepNews, stepSwitch } from '@/domain/step-goal';
import { translate } from '@/i18n';
import { deviceVoice } from '@/i18n/voice';
import { now } from '@/platform/clock';
import { calorieGoalOf } from './calorie-goal';
import { isFirstToTell } from './first-to-tell';

const { say } = deviceVoice;
const nameOf = (unit: string) => deviceVoice.nameOf('units', unit);

/** Celebrates each goal that today's values have reached, once a day. */
async function checkGoals(goals: Goals, values: Record<string, number | null | undefined>) {
  const date = localDateStr(now());
  // Loaded once for all goals, because a goal may be a percentage of the day's calories.
  const energy = await calorieGoalOf(date);
  for (const reached of reachedGoals(goals, values, date, energy)) {
    const { metric } = reached;
    // The key joins metric and date, such as `proteins_2026-03-05`, so each metric has its turn
    // again the next day. `continue` lets the remaining goals be checked even if this one was told
    // already.
    if (!(await isFirstToTell(`${metric}_${date}`, { claim: metric }))) continue;
    await notify(
      'notifGoalCelebrations',
      translate('celebrations.goal'),
      goalMessage(reached, say, nameOf),
    );
    // Comes in addition to the general message, and only for a calorie goal with a maximum.
    if (metric === 'calories' && goals.calories?.max && (await isFirstToTell('cal_max')))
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

/** Tells the person that they have reached their step goal, or at midday that they are behind. */
async function checkStepGoal(steps?: number | null, goal?: number | null): Promise<void> {
  const news = stepNews(steps, goal, now().getHours(), deviceVoice);
  const kind = news && stepSwitch(news, get(reminderSettings));
  // `kind` is checked first, so news that won't be shown isn't marked as told.
  if (!kind || !(await isFirstToTell(news.key))) return;
  await notify(kind, news.title, news.body, { priority: news.priority });
}

/**
 * The readings that are compared with goals here. Steps are missing because `checkStepGoal`
 * handles them with messages of its own.
 */
const MEASURED = ['sleep_duration_min', 'active_minutes', 'distance_km', 'calories_out'];

/** Called after a sync, which may have brought new readings. */
export async function celebrateReadings(): Promise<void> {
  if (!getSetting('notifGoalCelebrations') && !getSetting('notifStepGoal')) return;
  // Must come before any claim: a device that can't notify would otherwise silence the others.
  if (!(await canNotify())) return;
  const date = localDateStr(now());
  const readings = await ZvApi.getReadings(date, date);
  const goals = settings.goals.get();
  await checkStepGoal(readingOf(readings, date, 'steps'), goalValueForDate(goals.steps, date));
  const known = MEASURED.map((metric) => [metric, readingOf(readings, date, metric)] as const);
  // Drops readings that are missing or 0, so they can't count as a goal reached.
  await checkGoals(goals, Object.fromEntries(known.filter(([, value]) => value)));
}

/** Called after a day was saved. */
export async function celebrateDay(day: DiaryDay): Promise<void> {
  // Correcting an earlier day celebrates nothing.
  if (day.date !== localDateStr(now())) return;
  if (!getSetting('notifGoalCelebrations') && !getSetting('notifCalorieGoal')) return;
  if (!(await canNotify())) return;
  // Water has its own setting, which is merged into the goals here. Without it, water is not
  // celebrated.
  const goals = withWaterGoal(settings.goals.get(), getSetting('waterGoalMl'));
  await checkGoals(goals, eatenAndDrunk(day));
}
