import { isNative } from './native';

/*
 * What the device shows outside the app. On a phone the person is asked when the first message comes;
 * a browser shows nothing until they have allowed it, which only a tap may ask for.
 */

/**
 * Returns the module, not the plugin: `await` would call `then` on the plugin, which takes it for a method
 * of the phone.
 */
export const service = () => import('@capacitor/local-notifications');

export async function checkPermission(): Promise<boolean> {
  if (isNative) {
    const { LocalNotifications } = await service();
    return (await LocalNotifications.checkPermissions()).display === 'granted';
  }
  return globalThis.Notification?.permission === 'granted';
}

export async function requestPermission(): Promise<boolean> {
  if (isNative) {
    const { LocalNotifications } = await service();
    return (await LocalNotifications.requestPermissions()).display === 'granted';
  }
  return (await globalThis.Notification?.requestPermission()) === 'granted';
}

export interface Message {
  title: string;
  body: string;
  /** The app's picture beside it, in a browser. */
  icon?: string;
  /** One with the same number takes the place of the one before. */
  id?: number;
  /** On a phone: when it shows, also while the app is closed. Without it, at once. */
  at?: Date;
}

/** Random ids from 10,000 on, since the kinds of messages with a fixed id use lower ones. */
const anyId = () => 10_000 + (crypto.getRandomValues(new Uint32Array(1))[0]! % 95_000);

/** Chrome on Android leaves it to the page's worker, and a tap on what that shows opens the app. */
async function showInBrowser(title: string, options: NotificationOptions): Promise<void> {
  const worker = await navigator.serviceWorker?.getRegistration().catch(() => undefined);
  if (worker?.active) await worker.showNotification(title, options);
  else new Notification(title, options);
}

/** Never throws: a message that can't be shown is noted in the log. */
export async function showNotification({ title, body, icon, id, at }: Message): Promise<void> {
  try {
    const isAllowed = (await checkPermission()) || (isNative && (await requestPermission()));
    if (!isAllowed) return console.warn('[notifications] permission denied');
    if (!isNative)
      return await showInBrowser(title, { body, icon, ...(id && { tag: String(id) }) });
    const notification = {
      id: id ?? anyId(),
      title,
      body,
      // A phone that sleeps wakes up for it.
      ...(at && { schedule: { at, allowWhileIdle: true } }),
      // To be exact to the second, Android would first open its settings for alarms.
      isExactNotification: false,
    };
    const { LocalNotifications } = await service();
    await LocalNotifications.schedule({ notifications: [notification] });
  } catch (error) {
    console.error('[notifications] schedule FAILED:', error);
  }
}

/** Cancels a notification that is scheduled on this phone. Never throws. */
export async function withdrawNotification(id: number): Promise<void> {
  if (!isNative) return;
  try {
    const { LocalNotifications } = await service();
    await LocalNotifications.cancel({ notifications: [{ id }] });
  } catch (error) {
    console.error('[notifications] cancel FAILED:', error);
  }
}
