import { getWay } from '@/app/runtime';
import { flushOutbox } from '@/data/offline';
import { hasPulled, syncNow } from '@/data/sync';
import type { Fast } from '@/domain/records';
import { translate } from '@/i18n';
import { ZvApi } from './index';
import { online } from './online';
import { portable } from './pictures';

const EVER = ['1900-01-01', '2999-12-31'] as const;
/** One a day for many lives. */
const ALL = 100_000;

/**
 * Whoever knows all of somebody's records. Rejects where that is nobody: a browser without a connection
 * has the days that somebody looked at, and an export of those would be taken for all.
 */
async function whoKnowsAll() {
  const way = getWay();
  // What waits here gets the names under which the server will know it again.
  if (way === 'web') {
    await flushOutbox();
    return online;
  }
  if (way === 'phone with server') {
    await syncNow();
    if (!(await hasPulled())) throw new Error(translate('errors.needs_connection'));
  }
  return ZvApi;
}

export const readAllDays = async () => (await whoKnowsAll()).getAllDiary();
export const readAllActivity = async () => (await whoKnowsAll()).getActivityRange(...EVER);

/** All that an export takes along, each picture under the address that its server has for it. */
export async function readAllRecords() {
  const api = await whoKnowsAll();
  const [foods, meals, recipes, diary] = await Promise.all([
    api.getFoods(),
    api.getMeals(),
    api.getRecipes(),
    api.getAllDiary(),
  ]);
  const activity = await api.getActivityRange(...EVER);
  const fasts =
    api === online
      ? await api.get<Fast[]>(`/api/fasts?limit=${ALL}`)
      : await (await import('@/db')).dbGetFasts(ALL);
  return {
    foodList: foods.map(portable),
    meals: meals.map(portable),
    recipes: recipes.map(portable),
    diary,
    activity,
    fasts,
  };
}
