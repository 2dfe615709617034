import { get } from 'svelte/store';
import type { DataCounts } from '@/db';
import { locale, translate } from '@/i18n';

const KINDS = [
  'foods',
  'meals',
  'recipes',
  'diary',
  'activity',
  'fasts',
  'wellness',
  'workouts',
  'settings',
] as const satisfies (keyof DataCounts)[];

/**
 * Returns a text such as "214 foods, 3 meals, and 1,095 diary days". Kinds without any records are
 * left out.
 */
export function countsInWords(counts: DataCounts): string {
  const parts = KINDS.filter((kind) => counts[kind] > 0).map((kind) =>
    translate(`settings_merge.counts.${kind}`, { count: counts[kind] }),
  );
  return new Intl.ListFormat(get(locale)).format(parts);
}
