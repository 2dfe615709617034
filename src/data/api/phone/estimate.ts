import { dbGetAllDiary } from '@/db';
import { dbGetWellness } from '@/db';
import { adaptiveTdee, type AdaptiveTdee } from '@/domain/adaptive-tdee';
import { addDays } from '@/domain/dates';
import { now } from '@/platform/clock';

/** Computes from the days and weights on this phone how much energy the person really burns a day. */
export async function computeAdaptiveTdeeLocal({
  windowDays = 35,
  minValidDays: daysRequired = 21,
} = {}): Promise<AdaptiveTdee> {
  const today = now();
  const date = today.toISOString().slice(0, 10);
  const since = addDays(date, 1 - windowDays);
  const [days, readings] = await Promise.all([dbGetAllDiary(since), dbGetWellness(since, date)]);
  const weights = readings.filter(({ metric_type }) => metric_type === 'weight_kg');
  return adaptiveTdee(days, weights, today, { windowDays, daysRequired });
}
