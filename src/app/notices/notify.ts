import { resolveAssetUrl } from '@/app/runtime';
import { getSetting, settings } from '@/app/settings';
import { showNotification } from '@/platform/notifications';

/** The kinds of messages, each named by the setting that switches it on. */
export type Notice =
  | 'notifGoalCelebrations'
  | 'notifCalorieGoal'
  | 'notifStepGoal'
  | 'notifSyncFailures'
  | 'fastingNotifyOnGoal';

const isWanted = (kind: Notice) => getSetting(kind, kind === 'fastingNotifyOnGoal');

/** Tells the person outside the app, if they want to hear of such things. Never throws. */
export async function notify(kind: Notice, title: string, body: string): Promise<void> {
  if (!isWanted(kind) || !settings.notifLocalEnabled.get()) return;
  await showNotification({ title, body, icon: resolveAssetUrl('/icons/icon-192.png') });
}
