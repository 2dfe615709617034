import type { Context } from './context';
import { readAll, date } from './input';
import type { Clock } from './times';
import type { Reading } from './wellness';

/**
 * Returns whether weights of this source also go to the diary. Those that the server has fetched
 * itself always do. For those that a phone has read, the person decides.
 */
const countsForDiary = ({ settings }: Context, owner: number, source: unknown) =>
  source === 'withings' ||
  (source === 'health_connect' && settings.ofWatches(owner, 'mirrorWellnessWeight') === true);

/**
 * Stores a reading. The weight on a scale is also that day's weight in the diary, unless somebody
 * has typed one.
 */
export function putReading(
  context: Context,
  owner: number,
  row: Record<string, unknown>,
  clock: Clock,
) {
  const { wellness, days } = context;
  const { source, metric_type } = row;
  const put = () => wellness.put(owner, row, clock);
  if (metric_type !== 'weight_kg' || !countsForDiary(context, owner, source)) return put();

  const { date: day } = readAll(row, { date });
  const onScale = () =>
    wellness
      .between(owner, day, day)
      .find((one) => one.source === source && one.metric_type === metric_type)?.value;
  const before = onScale();
  const stored = put();
  const weight = onScale();
  const { weight: known, weight_unit } = days.get(owner, day)?.body_stats ?? {};
  const isOurs = known === undefined || (known === before && weight_unit === 'kg');
  if (weight && weight !== before && isOurs)
    days.save(owner, day, { body_stats: { weight, weight_unit: 'kg' } }, clock);
  return stored;
}

/** Removes a reading that its provider has removed, and the weight that the diary has from it. */
export function removeReading(
  context: Context,
  owner: number,
  reading: Reading,
  clock: Clock,
): void {
  const { wellness, days } = context;
  const { date: day, metric_type, value } = reading;
  wellness.remove(owner, reading, clock.now);
  const { weight, weight_unit } = days.get(owner, day)?.body_stats ?? {};
  if (metric_type === 'weight_kg' && weight === value && weight_unit === 'kg')
    days.save(owner, day, { body_stats: { weight: null, weight_unit: null } }, clock);
}
