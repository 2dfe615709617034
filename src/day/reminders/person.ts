import { settings } from '@/app/settings';
import type { ReminderSettings } from '@/app/settings/reminding';
import { ZvApi } from '@/data/api';
import { addDays, localDateStr } from '@/domain/dates';
import { wholeDay } from '@/domain/day';
import { DAYS_A_WEEK } from '@/domain/lengths-of-time';
import type { DateKey, DiaryDay } from '@/domain/records';
import type { RemindedPerson } from '@/domain/reminders';
import { datesBetween } from '@/domain/series';
import { deviceVoice } from '@/i18n/voice';
import { calorieGoalOf } from '../calorie-goal';
import { loadExpenditure } from '../expenditure';

/**
 * Returns the calorie goals of days on which something was eaten, because reminders concern no
 * others.
 */
async function calorieGoals(days: readonly DiaryDay[]): Promise<Map<DateKey, number>> {
  // The expenditure that was learnt is the same for every date, and takes long to compute.
  const isLearnt = settings.calorieGoalMode.get() === 'adaptive' && days.length;
  const learnt = isLearnt ? loadExpenditure('adaptive', days[0]!.date) : undefined;
  const read = async ({ date }: DiaryDay): Promise<[DateKey, number]> => {
    const { base, earned } = await calorieGoalOf(date, learnt);
    return [date, base + earned];
  };
  return new Map(await Promise.all(days.map(read)));
}

/**
 * Returns what the reminders depend on, as this phone knows it: from a week ago until some days
 * from now.
 */
export async function readPerson(
  wishes: ReminderSettings,
  now: Date,
  ahead: number,
): Promise<RemindedPerson> {
  const today = localDateStr(now);
  const first = addDays(today, -DAYS_A_WEEK);
  const read = async (date: DateKey) => wholeDay(date, await ZvApi.getDiaryDate(date));
  const [days, readings] = await Promise.all([
    Promise.all(datesBetween(first, addDays(today, ahead)).map(read)),
    ZvApi.getReadings(first, today),
  ]);
  const byDate = new Map(days.map((day) => [day.date, day]));
  const needsGoals = wishes.notifMealReminders || wishes.notifWeeklySummary;
  const goals = await calorieGoals(needsGoals ? days.filter(({ items }) => items.length) : []);
  return {
    wishes,
    // The phone's own time zone, in which it also shows the diary.
    timezone: new Intl.DateTimeFormat().resolvedOptions().timeZone,
    voice: deviceVoice,
    day: (date) => byDate.get(date) ?? wholeDay(date, null),
    readings: () => readings,
    calorieGoal: (date) => goals.get(date) ?? 0,
    // The end of a fast has a notification of its own on each device.
    fasts: () => [],
  };
}
