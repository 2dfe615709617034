import { isNative, resolveAssetUrl } from '@/app/runtime';
import { getSetting, settings } from '@/app/settings';
import {
  requestPermission,
  showNotification,
  type NotificationMessage,
} from '@/platform/notifications';

/** The kinds of messages, each named by the setting that switches it on. */
export type Notice =
  | 'notifGoalCelebrations'
  | 'notifCalorieGoal'
  | 'notifStepGoal'
  | 'notifSyncFailures'
  | 'notifWellnessAlerts'
  | 'notifWorkoutSummary'
  | 'fastingNotifyOnGoal';

const isWanted = (kind: Notice) => getSetting(kind, kind === 'fastingNotifyOnGoal');

/**
 * Call this on a tap that leads to such a message later: a browser may ask for permission only on a tap. A
 * phone asks by itself.
 */
export async function allowNotices(kind: Notice): Promise<void> {
  if (isNative || !isWanted(kind) || !settings.notifLocalEnabled.get()) return;
  await requestPermission().catch(() => false);
}

interface NoticeOptions extends Pick<NotificationMessage, 'id' | 'at'> {
  priority?: number;
  /** Shows the message on this device only. If the push service gets it too, then from the server. */
  isOnlyHere?: boolean;
}

/**
 * Notifies the person outside the app, if they want this kind of message: on this device, and
 * through their push service. Never throws.
 */
export async function notify(
  kind: Notice,
  title: string,
  body: string,
  { priority = 5, isOnlyHere = false, ...message }: NoticeOptions = {},
): Promise<void> {
  if (!isWanted(kind)) return;
  const icon = resolveAssetUrl('/icons/icon-192.png');
  if (settings.notifLocalEnabled.get()) await showNotification({ title, body, icon, ...message });
  const service = settings.notifPushService.get();
  if (service === 'none' || isOnlyHere) return;
  try {
    const { sendPush } = await import('./push-message');
    await sendPush(service, { title, message: body, priority });
  } catch (error) {
    console.warn(`[notify] ${service} push failed:`, (error as Error).message);
  }
}
