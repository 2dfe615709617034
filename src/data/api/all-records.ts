import { getWay } from '@/app/runtime';
import { flushOutbox, photosSent } from '@/data/offline';
import { hasPulled, picturesSent, syncNow } from '@/data/sync';
import type { Fast } from '@/domain/records';
import { translate } from '@/i18n';
import { ZvApi } from './index';
import { onlineApi } from './online';
import { portable } from './pictures';

const EVER = ['1900-01-01', '2999-12-31'] as const;
/** Enough for several fasts a day over a lifetime. */
const ALL = 100_000;

/**
 * Returns the backend that has all records of the person. Rejects if there is none: a browser
 * without a connection has only the days that were opened, and an export of those would pass for
 * all.
 */
async function whoKnowsAll() {
  const way = getWay();
  // New records get their server ids first.
  if (way === 'web') {
    await flushOutbox();
    return onlineApi;
  }
  if (way === 'phone with server') {
    await syncNow();
    if (!(await hasPulled())) throw new Error(translate('errors.needs_connection'));
  }
  return ZvApi;
}

export const readAllDays = async () => (await whoKnowsAll()).getAllDiary();
export const readAllActivity = async () => (await whoKnowsAll()).getActivityRange(...EVER);

/** Returns everything that an export contains. Each picture has its address on the server. */
export async function readAllRecords() {
  const api = await whoKnowsAll();
  // Whoever opens the file elsewhere finds the pictures only by their addresses.
  if (getWay() === 'web') await photosSent();
  if (getWay() === 'phone with server') await picturesSent();
  const [foods, meals, recipes, diary] = await Promise.all([
    api.getFoods(),
    api.getMeals(),
    api.getRecipes(),
    api.getAllDiary(),
  ]);
  const activity = await api.getActivityRange(...EVER);
  const fasts =
    api === onlineApi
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
