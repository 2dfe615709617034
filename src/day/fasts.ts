import { derived, get, type Readable } from 'svelte/store';
import { showSuccess } from '@/app/notices';
import { getServerUrl, isNative } from '@/app/runtime';
import { accountGeneration } from '@/app/session';
import { settings } from '@/app/settings';
import * as api from '@/data/api/fasts';
import { fullSync, syncState } from '@/data/sync';
import { positiveOr, withDecimals } from '@/domain/arithmetic';
import { localDateStr } from '@/domain/dates';
import { goalHoursOf, hoursOf, lengthOf, scheduleSays } from '@/domain/fasting';
import type { RowId } from '@/domain/ids';
import { SECOND } from '@/domain/lengths-of-time';
import type { Fast } from '@/domain/records';
import { USUAL_GOAL } from '@/domain/wire';
import { translate } from '@/i18n';
import { numberText } from '@/i18n/digits';
import { now } from '@/platform/clock';
import { when } from '@/platform/when';
import { activeFast, fastHistory, fastingLoadError } from './fast-state';

export { activeFast, fastHistory, fastingLoadError } from './fast-state';

/** All backends return at most this many. */
const MOST = 365;

/** How long the running fast has lasted. It is updated while something shows it. */
export const elapsedMs: Readable<number> = derived(
  activeFast,
  (fast, set) => {
    const tick = () => set(fast ? lengthOf(fast, now()) : 0);
    tick();
    const timer = fast && setInterval(tick, SECOND);
    return () => clearInterval(timer ?? undefined);
  },
  0,
);

/** Counts changes, because an answer to a request from before the last change is out of date. */
let changes = 0;
let reading: Promise<boolean> | undefined;

/** Reads the fasts. Returns whether that worked; if not, the known ones stay. */
export function loadFasting(): Promise<boolean> {
  changes += 1;
  return (reading ??= read().finally(() => (reading = undefined)));
}

async function read(): Promise<boolean> {
  const [account, before] = [accountGeneration(), changes];
  const [active, history] = await Promise.allSettled([api.getActiveFast(), api.getFasts(MOST)]);
  if (changes !== before) return read();
  if (accountGeneration() !== account) return false;
  if (active.status === 'fulfilled') activeFast.set(active.value?.id ? active.value : null);
  if (history.status === 'fulfilled') fastHistory.set(history.value);
  const isRead = active.status === 'fulfilled' && history.status === 'fulfilled';
  fastingLoadError.set(!isRead);
  return isRead;
}

/** Changes a fast and shows the result, if the same person is still signed in. */
async function change<Answer>(ask: Promise<Answer>, show: (answer: Answer) => void) {
  const account = accountGeneration();
  try {
    const answer = await ask;
    if (accountGeneration() !== account) return;
    changes += 1;
    show(answer);
  } catch (error) {
    // Another device may have been first.
    void loadFasting();
    throw error;
  }
}

/** Removes fasts from the history, and adds others at its beginning. */
const amendHistory = (gone: RowId[], ...added: Fast[]) =>
  fastHistory.update((all) => all && [...added, ...all.filter(({ id }) => !gone.includes(id))]);

export const startFast = (goal: number): Promise<void> =>
  change(api.startFast(goal), (fast) => {
    activeFast.set(fast);
    showSuccess(
      translate('fasting.toast.started', { hours: numberText(goalHoursOf({ goal_hours: goal })) }),
    );
  });

export async function endFast(): Promise<void> {
  const running = get(activeFast);
  if (!running) return;
  await change(api.endFast(running.id), (fast) => {
    if (!fast) throw new Error(translate('fasting.toast.not_ended'));
    activeFast.set(null);
    // The server may have given it another id by now.
    amendHistory([fast.id, running.id], fast);
    showSuccess(translate('fasting.toast.ended', { hours: withDecimals(hoursOf(fast, now()), 1) }));
  });
}

/** Corrects the start of the running fast. */
export const moveFastStart = ({ id }: Fast, start: Date): Promise<void> =>
  change(api.changeFast(id, { start_at: start.toISOString() }), (fast) => {
    if (!fast) throw new Error(translate('fasting.toast.not_updated'));
    activeFast.set(fast.end_at ? null : fast);
    showSuccess(translate('fasting.toast.start_updated'));
  });

export const deleteFast = (id: RowId): Promise<void> =>
  change(api.deleteFast(id), () => {
    activeFast.update((fast) => (fast?.id === id ? null : fast));
    amendHistory([id]);
    showSuccess(translate('fasting.toast.removed'));
  });

const scheduleAt = (moment: Date) =>
  scheduleSays(
    {
      days: settings.fastingScheduleDays.get() ?? [],
      time: settings.fastingScheduleTime.get(),
      lastFired: settings.fastingScheduleLastFired.get(),
    },
    moment,
  );

/** Syncs a phone, because what other devices did today arrives only with a sync. */
async function hearOfOthers(): Promise<void> {
  if (!isNative || !getServerUrl()) return;
  const run = await fullSync(true);
  if (!run.ok && run.reason === 'busy') await when(syncState, ({ syncing }) => !syncing, 20_000);
}

let checking: Promise<void> | undefined;

/**
 * Starts the fast that is scheduled for today, unless one is running or that isn't known. Never
 * rejects.
 */
export const checkScheduleAndStart = () =>
  (checking ??= startScheduled().finally(() => (checking = undefined)));

async function startScheduled(): Promise<void> {
  const { fastingEnabled, fastingScheduleEnabled, fastingScheduleGoal, fastingScheduleLastFired } =
    settings;
  if (!fastingEnabled.get() || !fastingScheduleEnabled.get()) return;
  const [account, moment] = [accountGeneration(), now()];
  const markDone = () => fastingScheduleLastFired.set(localDateStr(moment));
  const says = scheduleAt(moment);
  if (says === 'give up') markDone();
  if (says !== 'start') return;
  await hearOfOthers();
  if (!(await loadFasting()) || get(activeFast)) return;
  if (accountGeneration() !== account || scheduleAt(moment) !== 'start') return;
  try {
    await startFast(positiveOr(USUAL_GOAL, fastingScheduleGoal.get()));
    markDone();
  } catch {
    // The next check tries again.
  }
}
