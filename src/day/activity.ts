import { writable } from 'svelte/store';
import { settings } from '@/app/settings';
import { ZvApi } from '@/data/api';
import type { ActivityEntry, ActivityPolicy, ActivitySum, DateKey } from '@/domain/records';

const nothing = (policy: ActivityPolicy = 'wearable_wins'): ActivitySum => ({
  manual: 0,
  wearable: 0,
  effective: 0,
  policy,
});

/** What was logged as exercise on the date loaded last. */
export const dayActivity = writable<ActivityEntry[]>([]);
/** What that date's exercise and wearable burned. */
export const activitySummary = writable<ActivitySum>(nothing());

let loads = 0;

/** A failure shows as a day without activity; of several loads the last one counts. */
export async function loadActivity(date: DateKey): Promise<void> {
  const load = ++loads;
  const policy = settings.manualActivityPolicy.get() || 'wearable_wins';
  const [entries, summary] = await Promise.all([
    ZvApi.getActivity(date),
    ZvApi.getActivitySum(date, policy),
  ]).catch(() => []);
  if (load !== loads) return;
  dayActivity.set(entries ?? []);
  activitySummary.set(summary ?? nothing(policy));
}

export function resetActivityState(): void {
  loads += 1;
  dayActivity.set([]);
  activitySummary.set(nothing());
}
