/*
 * Looks for newer releases and sets up the reminders. `followNews` prepares the stored state,
 * looks once and then takes one of two ways: a phone looks again at each resume, while a page
 * looks whenever it becomes visible and also checks for a new build of itself at the chosen
 * interval. The reminders come last, after a phone has had the chance to ask for permission.
 */
import { get } from 'svelte/store';
import { navigateTo } from '@/app/navigation';
import { getSetting, settings } from '@/app/settings';
import { updateAvailable } from '@/app/updates';
import { checkForUpdate, hasReleases } from '@/app/updates/check';
import {
  getAutoCheck,
  migrateAutoCheck,
  noteNotified,
  refreshUpdateAvailableStore,
  showOffNotice,
  wasNotified,
} from '@/app/updates/stored-state';
import { checkForPwaUpdate, registerPwaSw } from '@/app/updates/page';
import { followReminders } from '@/day/reminders';
import { HOUR } from '@/domain/lengths-of-time';
import { onResume } from '@/platform/lifecycle';
import { isNative } from '@/platform/native';
import { requestPermission } from '@/platform/notifications';

/**
 * Settings for kinds of notification. If none of them is on, the phone doesn't ask for permission
 * here.
 */
const TOLD = [
  'notifWaterReminders',
  'notifMealReminders',
  'notifWeighIn',
  'notifBedtime',
  'notifWeeklySummary',
  'notifGoalCelebrations',
  'notifCalorieGoal',
  'notifStepGoal',
  'notifWellnessAlerts',
  'notifWorkoutSummary',
];

/**
 * Looks for a newer release if the person wants that. A phone shows one notification for each
 * release.
 */
async function look(): Promise<void> {
  if (!getAutoCheck()) return;
  await checkForUpdate();
  const { latest } = get(updateAvailable);
  if (!isNative || !latest || wasNotified(latest.version)) return;
  const { showUpdateNotification } = await import('@/platform/update-notice');
  // Noted only once the notification was shown, so after a failure the next look tries again.
  if (await showUpdateNotification(latest)) noteNotified(latest.version);
}

async function followPhone(): Promise<void> {
  // Registered before the steps that are awaited, so it stays in place if one of those fails.
  void onResume(() => void look());
  const { onUpdateTap } = await import('@/platform/update-notice');
  await onUpdateTap(() => void navigateTo('/settings/updates'));
  const { cleanUpdateCache } = await import('@/app/updates/packages');
  await cleanUpdateCache();
  if (settings.notifLocalEnabled.get() && TOLD.some((key) => getSetting(key)))
    console.log(
      '[app] notification permission:',
      (await requestPermission()) ? 'granted' : 'denied',
    );
}

function followPage(): void {
  void registerPwaSw();
  let timer: ReturnType<typeof setInterval> | undefined;
  settings.updateCheckInterval.subscribe((hours) => {
    // The subscription also runs at once with the stored value. Each change ends the old timer
    // first, or two would run side by side.
    clearInterval(timer);
    // With 0, or a value that isn't a number, no timer is set.
    if (Number(hours) > 0) timer = setInterval(checkForPwaUpdate, Number(hours) * HOUR);
  });
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) return;
    void checkForPwaUpdate();
    void look();
  });
}

const complain = (error: Error) => console.warn('[app] newer versions:', error.message);

export async function followNews(): Promise<void> {
  migrateAutoCheck();
  refreshUpdateAvailableStore();
  if (hasReleases()) showOffNotice();
  void look();
  // Caught here, so that a failure on the phone doesn't keep the reminders from being set up.
  if (isNative) await followPhone().catch(complain);
  else followPage();
  // What a phone plans depends on what it may show.
  await followReminders();
}
