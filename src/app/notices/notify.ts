import { isNative, resolveAssetUrl } from '@/app/runtime';
import { getSetting, settings } from '@/app/settings';
import { requestPermission, showNotification, type Message } from '@/platform/notifications';

/** The kinds of messages, each named by the setting that switches it on. */
export type Notice =
  | 'notifGoalCelebrations'
  | 'notifCalorieGoal'
  | 'notifStepGoal'
  | 'notifSyncFailures'
  | 'fastingNotifyOnGoal';

const isWanted = (kind: Notice) =>
  getSetting(kind, kind === 'fastingNotifyOnGoal') && settings.notifLocalEnabled.get();

/** For a tap on what will end in such a message: a browser lets nothing else ask. A phone asks by itself. */
export async function allowNotices(kind: Notice): Promise<void> {
  if (!isNative && isWanted(kind)) await requestPermission().catch(() => false);
}

/** Tells the person outside the app, if they want to hear of such things. Never throws. */
export async function notify(
  kind: Notice,
  title: string,
  body: string,
  more?: Pick<Message, 'id' | 'at'>,
): Promise<void> {
  if (!isWanted(kind)) return;
  const icon = resolveAssetUrl('/icons/icon-192.png');
  await showNotification({ title, body, icon, ...more });
}
