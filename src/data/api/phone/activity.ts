/*
 * Answers the activity calls from the phone's database. A write is awaited before `tell` is
 * called, so a failed one is not announced. On a phone alone `tell` does nothing.
 */
import {
  dbActivityCalories,
  dbCreateActivity,
  dbDeleteActivity,
  dbGetActivity,
  dbGetActivityRange,
  dbUpdateActivity,
} from '@/db';
import { activitySum } from '@/domain/activity-sum';
import { localId } from '@/domain/ids';
import type { ZvApi } from '../contract';
import type { TellServer } from './tell-server';

export const phoneActivity = (tell: TellServer) =>
  ({
    getActivity: dbGetActivity,
    getActivityRange: dbGetActivityRange,
    async getActivitySum(date, policy = 'wearable_wins') {
      const { manual, wearable } = await dbActivityCalories(date);
      return activitySum(manual, wearable, policy);
    },
    async createActivity(entry) {
      const saved = await dbCreateActivity(entry);
      tell(saved);
      return saved;
    },
    async updateActivity(id, changes) {
      const saved = await dbUpdateActivity(localId(id), changes);
      // `saved` can be null, so the function that reads it with `!` must run only if there is a
      // row.
      tell(saved, (there) => ['PUT', `/api/activity/${there}`, saved!]);
      return saved;
    },
    async deleteActivity(id) {
      await dbDeleteActivity(localId(id));
      tell(null, 'push now');
      return { ok: true };
    },
  }) satisfies Partial<ZvApi>;
