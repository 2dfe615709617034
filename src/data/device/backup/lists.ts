/*
 * Collects the phone's records for a backup, some through the API layer and some straight from the
 * database. The reads run one after another, and the first that fails rejects the whole call.
 */
import { ZvApi } from '@/data/api';
import { dbGetFasts, dbGetWellness, dbGetWorkouts } from '@/db';

const EVER = ['1900-01-01', '2999-12-31'] as const;
const ALL = 1_000_000_000;

/** Reads all data on this phone. Rejects if any of it can't be read. */
export async function readLists() {
  // A reading without a source is given `health_connect` below, and empty metadata becomes null.
  const readings = await dbGetWellness(...EVER);
  return {
    foods: await ZvApi.getFoods(),
    meals: await ZvApi.getMeals(),
    recipes: await ZvApi.getRecipes(),
    diary: await ZvApi.getAllDiary(),
    wellness: readings.map(({ date, metric_type, value, source, metadata }) => ({
      date,
      metric_type,
      value,
      source: source || 'health_connect',
      metadata: Object.keys(metadata).length ? metadata : null,
    })),
    workouts: await dbGetWorkouts(...EVER),
    activity: await ZvApi.getActivityRange(...EVER),
    fasts: await dbGetFasts(ALL),
  };
}
export type Lists = Awaited<ReturnType<typeof readLists>>;
