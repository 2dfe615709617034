import { dbGetAllDiary } from '@/db';
import { dbGetWellness } from '@/db';
import { adaptiveTdee, type AdaptiveTdee } from '@/domain/adaptive-tdee';
import { addDays, localDateStr } from '@/domain/dates';
import { now } from '@/platform/clock';

/** Computes from the days and weights on this phone how much energy the person really burns a day. */
export async function computeAdaptiveTdeeLocal({
  windowDays = 35,
  minValidDays: daysRequired = 21,
} = {}): Promise<AdaptiveTdee> {
  const time = now();
  const today = localDateStr(time);
  const since = addDays(today, 1 - windowDays);
  const [days, readings] = await Promise.all([dbGetAllDiary(since), dbGetWellness(since, today)]);
  const weights = readings.filter(({ metric_type }) => metric_type === 'weight_kg');
  return adaptiveTdee(days, weights, today, time, { windowDays, daysRequired });
}
