import { get } from 'svelte/store';
import { getSetting } from '@/app/settings';
import { ZvApi } from '@/data/api';
import { toNumber } from '@/domain/arithmetic';
import { bodyStatValue } from '@/domain/body-stats';
import { addDays, localDateStr } from '@/domain/dates';
import type { DayDigest } from '@/domain/day-digest';
import type { ActivityEntry, DateKey } from '@/domain/records';
import { foldSearchText } from '@/domain/search';
import { now } from '@/platform/clock';
import { dayDigests, readDigests } from './digests';

const DAYS = 90;

/** Returns the first items whose names differ by more than case and accents. */
function distinct<One extends { name: string }>(list: readonly One[], most: number): One[] {
  const seen = new Map<string, One>();
  for (const one of list) {
    const name = foldSearchText(one.name).trim();
    if (name && !seen.has(name)) seen.set(name, one);
  }
  return [...seen.values()].slice(0, most);
}

/**
 * Returns the activities of the last months, and those that were saved as templates. Both are empty
 * if they can't be read.
 */
export async function getActivityHabits(): Promise<{
  names: string[];
  templates: ActivityEntry[];
}> {
  const today = localDateStr(now());
  const entries = await ZvApi.getActivityRange(addDays(today, -DAYS), today).catch(() => []);
  return {
    names: distinct(entries, 50).map(({ name }) => name.trim()),
    templates: distinct(
      entries.filter(({ is_template }) => is_template),
      12,
    ),
  };
}

/**
 * Returns the latest weight in kilograms from the diary or a scale. Somebody who was never weighed has
 * the weight that they gave at the start, or null.
 */
export async function latestWeight(
  known: Promise<ReadonlyMap<DateKey, DayDigest>> = Promise.resolve(
    get(dayDigests) ?? readDigests(),
  ),
): Promise<number | null> {
  const [days, measured] = await Promise.all([
    known.catch(() => new Map<DateKey, DayDigest>()),
    ZvApi.getLatestWellness('weight_kg').catch(() => null),
  ]);
  const typed = [...days.values()]
    .map(({ date, body }) => ({ date, value: bodyStatValue(body, 'weight') ?? 0 }))
    .filter(({ value }) => value > 0)
    .reduce((latest, day) => (day.date > latest.date ? day : latest), { date: '', value: 0 });
  const best = measured && measured.value > 0 && measured.date > typed.date ? measured : typed;
  return best.value || toNumber(getSetting('weight_kg')) || null;
}
