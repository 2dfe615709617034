import { serverKeepsNotes } from '@/app/server/identity';
import { asServerTime, dbInstallId, type PendingRows, type PushedTable } from '@/db';
import { noChange } from '@/domain/merge-day';
import {
  activityToPush,
  dayToPush,
  deletionsToPush,
  fastToPush,
  foodToPush,
  mealToPush,
  wellnessToPush,
  workoutToPush,
  type SettingRow,
} from '@/domain/wire';
import { serverNowIso } from '@/platform/server-clock';
import { settingsToPush } from './settings';

/** The server's names for the phone's tables. */
export const SERVER_TABLES = {
  foods: 'foods',
  meals: 'meals',
  diary: 'diary',
  activity_log: 'activity',
  fasts: 'fasts',
  wellness_data: 'wellness',
  workouts: 'workouts',
} as const satisfies Record<PushedTable, string>;

/**
 * Converts times to the server's clock. The server would correct a time of the phone's clock by the
 * time that the request took, and so mix up changes that follow each other closely.
 */
const timed = <Row extends { updated_at: string }>(rows: Row[]) =>
  rows.map((row) => ({ ...row, updated_at: asServerTime(row.updated_at) }));

/**
 * Makes the request of a push from rows of the phone's database, under the server's names for the
 * tables.
 */
export async function bodyOf(rows: PendingRows, settings: SettingRow[]) {
  const install = await dbInstallId();
  const keepsNotes = rows.diary.length > 0 && (await serverKeepsNotes());
  const deletions = new Map(Object.entries(rows.tombstones));
  const days = rows.diary.flatMap((day) => {
    const gone = deletions.get(day.date) ?? noChange().deleted_uuids;
    deletions.delete(day.date);
    return dayToPush(day, gone, keepsNotes);
  });
  const otherDays = [...deletions].map(([date, gone]) =>
    deletionsToPush(date, gone, serverNowIso()),
  );
  return {
    foods: timed(rows.foods).map((food) => foodToPush(food, install)),
    meals: timed(rows.meals).map((meal) => mealToPush(meal, install)),
    diary: timed([...days, ...otherDays]),
    activity: timed(rows.activity_log).map((entry) => activityToPush(entry, install)),
    fasts: timed(rows.fasts).map((fast) => fastToPush(fast, install)),
    wellness: timed(rows.wellness_data).map(wellnessToPush),
    settings: settingsToPush(timed(settings)),
    workouts: timed(rows.workouts).map(workoutToPush),
  };
}
