import { get, writable } from 'svelte/store';
import { settings } from '@/app/settings';
import { ZvApi } from '@/data/api';
import { toNumber } from '@/domain/arithmetic';
import type { RowId } from '@/domain/ids';
import type {
  ActivityDraft,
  ActivityEntry,
  ActivityPolicy,
  ActivitySum,
  DateKey,
} from '@/domain/records';
import { currentDate } from './state';

const nothing = (policy: ActivityPolicy = 'wearable_wins'): ActivitySum => ({
  manual: 0,
  wearable: 0,
  effective: 0,
  policy,
});

/** The exercise that was logged on the date loaded last. */
export const dayActivity = writable<ActivityEntry[]>([]);
/** The energy that this date's exercise and the person's watch have burned. */
export const activitySummary = writable<ActivitySum>(nothing());

const atLeast0 = (value: unknown) => Math.max(0, Math.round(toNumber(value)));

/** Whether the entries couldn't be read. Then an empty list doesn't mean that nothing was logged. */
export const activityLoadError = writable(false);

let loads = 0;

/** If loading fails, nothing counts as burned. If several loads overlap, the last one counts. */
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
  activityLoadError.set(!entries);
}

const shown = () => loadActivity(get(currentDate));

/** Logs exercise and returns it as it was stored. Rejects when nothing was saved. */
export async function addActivity({ name, kcal, ...rest }: ActivityDraft): Promise<ActivityEntry> {
  const { date, duration_min, distance, met, is_template, source } = rest;
  const entry = await ZvApi.createActivity({
    date,
    name: name.trim(),
    kcal: atLeast0(kcal),
    duration_min: duration_min == null ? null : atLeast0(duration_min),
    distance: distance?.trim() || null,
    source: source ?? 'manual_form',
    met: met ?? null,
    is_template: is_template ? 1 : 0,
  });
  if (date === get(currentDate)) await shown();
  return entry;
}

export async function updateActivity(id: RowId, changes: Partial<ActivityDraft>): Promise<void> {
  await ZvApi.updateActivity(id, changes);
  await shown();
}

export async function deleteActivity(id: RowId): Promise<void> {
  // It disappears at once, and comes back if it couldn't be deleted.
  dayActivity.update((entries) => entries.filter((entry) => entry.id !== id));
  await ZvApi.deleteActivity(id).finally(shown);
}

export function resetActivityState(): void {
  loads += 1;
  dayActivity.set([]);
  activitySummary.set(nothing());
  activityLoadError.set(false);
}
