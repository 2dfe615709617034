import type { LocalDataCounts, UploadReport } from '@/data/device/hand-over';
import type { Tell } from '@/data/sync';

const many = (count: number, one: string) => (count === 1 ? one : `${one}s`);

type Counts = Pick<LocalDataCounts, 'foods' | 'meals' | 'recipes' | 'diary' | 'settings'>;

/** What there is, each with its number; nothing is said of what there isn't. */
export const linesOf = (counts: Counts | UploadReport['success']): [number, string][] =>
  (
    [
      [counts.foods, many(counts.foods, 'food')],
      [counts.meals, many(counts.meals, 'meal')],
      [counts.recipes, many(counts.recipes, 'recipe')],
      [counts.diary, many(counts.diary, 'diary day')],
      [counts.settings, 'settings'],
    ] satisfies [number, string][]
  ).filter(([count]) => count > 0);

const LABELS: Record<Parameters<Tell>[0], string> = {
  pictures: 'pictures',
  foods: 'foods',
  meals: 'meals',
  diary: 'diary entries',
  activity_log: 'activity',
  fasts: 'fasts',
  wellness_data: 'wellness',
  workouts: 'workouts',
};
export const progressOf = (kind: keyof typeof LABELS, done: number, count: number) => ({
  text: `Uploading ${LABELS[kind]} (${done} / ${count})`,
  percent: Math.round((done / count) * 100),
});
