/*
 * Shows, withdraws and reacts to a single notification, which its fixed number identifies
 * throughout. Showing it passes through the permission check, the channel and then the scheduling.
 * Failures are logged and become `false`, so callers of `showUpdateNotification` needn't catch
 * them.
 */
import { translate } from '@/i18n';
import { isNative } from './native';
import { checkPermission, notificationPlugin, withdrawNotification } from './notifications';

/* The phone's notification about a newer version. */

const UPDATE_NOTIFICATION_ID = 9999;
const CHANNEL = 'zelvora-updates';

interface Release {
  version: string;
  notesUrl: string;
}

/**
 * Returns a handler, so that it fits into `catch` on a promise and can also be called directly.
 */
const warn = (what: string) => (error: unknown) =>
  console.warn(`[notifications] ${what}:`, (error as Error).message);

/**
 * Shows the notification if that is allowed, without asking for permission. Returns whether it is
 * shown.
 */
export async function showUpdateNotification({ version, notesUrl }: Release): Promise<boolean> {
  if (!isNative || !version) return false;
  try {
    if (!(await checkPermission())) return false;
    const { LocalNotifications } = await notificationPlugin();
    // A failure here is only logged, and the notification is still scheduled.
    await LocalNotifications.createChannel({
      id: CHANNEL,
      name: translate('updates.notice.channel'),
      description: translate('updates.notice.channel_desc'),
      importance: 2,
      visibility: 1,
    }).catch(warn('update channel creation failed'));
    await LocalNotifications.schedule({
      notifications: [
        {
          id: UPDATE_NOTIFICATION_ID,
          channelId: CHANNEL,
          title: translate('updates.notice.title'),
          body: translate('updates.notice.body', { version }),
          extra: { version, notesUrl },
        },
      ],
    });
    // This means that the plugin has accepted the notification, not that somebody has seen it.
    return true;
  } catch (error) {
    warn('update notification failed')(error);
    return false;
  }
}

export const cancelUpdateNotification = () => withdrawNotification(UPDATE_NOTIFICATION_ID);

/** Also reports the tap that started the app. */
export const onUpdateTap = async (open: () => unknown) =>
  (await notificationPlugin()).LocalNotifications.addListener(
    'localNotificationActionPerformed',
    ({ notification }) => {
      // The listener hears taps on the app's other notifications too, so the number has to be
      // compared.
      if (notification.id === UPDATE_NOTIFICATION_ID) open();
    },
  );
