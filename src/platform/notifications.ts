import { on } from 'svelte/events';
import { readable, type Readable } from 'svelte/store';
import { isNative } from './native';

/*
 * Notifications on this device. A phone asks for permission when the first one comes. A browser
 * shows none until the person has allowed it, and may ask them only after a tap.
 */

/**
 * Returns the module, not the plugin: `await` would call `then` on the plugin, which takes it for a method
 * of the phone.
 */
export const notificationPlugin = () => import('@capacitor/local-notifications');

/**
 * The question for permission while the person hasn't answered it. Other callers wait for the same
 * answer.
 */
let asking: Promise<boolean> | undefined;
let onasked = () => {};
let wasAsked = false;

export async function checkPermission(): Promise<boolean> {
  await asking?.catch(() => {});
  if (isNative) {
    const { LocalNotifications } = await notificationPlugin();
    return (await LocalNotifications.checkPermissions()).display === 'granted';
  }
  return globalThis.Notification?.permission === 'granted';
}

async function ask(): Promise<boolean> {
  if (isNative) {
    const { LocalNotifications } = await notificationPlugin();
    return (await LocalNotifications.requestPermissions()).display === 'granted';
  }
  return (await globalThis.Notification?.requestPermission()) === 'granted';
}

export function requestPermission(): Promise<boolean> {
  wasAsked = true;
  asking ??= ask().finally(() => {
    asking = undefined;
    onasked();
  });
  return asking;
}

/**
 * Returns whether a phone may show notifications. Asks the person at most once after each start,
 * so that a refusal isn't followed by the same question.
 */
export const askPermission = async (): Promise<boolean> =>
  (await checkPermission()) || (!wasAsked && requestPermission());

/**
 * Why no notification can be shown: the page has no https, the browser can't show any, or the
 * person has refused.
 */
export type NotificationRefusal = 'http' | 'browser' | 'page' | 'phone';

async function findRefusal(): Promise<NotificationRefusal | null> {
  await asking?.catch(() => {});
  if (isNative) {
    const { LocalNotifications } = await notificationPlugin();
    return (await LocalNotifications.checkPermissions()).display === 'denied' ? 'phone' : null;
  }
  if (globalThis.isSecureContext === false) return 'http';
  if (!globalThis.Notification) return 'browser';
  return Notification.permission === 'denied' ? 'page' : null;
}

/**
 * Follows the reason while something shows it, because the person may change the permission in the
 * device's settings.
 */
export const notificationRefusal: Readable<NotificationRefusal | null> =
  readable<NotificationRefusal | null>(null, (set) => {
    const look = () => void findRefusal().then(set, () => {});
    look();
    onasked = look;
    return on(document, 'visibilitychange', look);
  });

/**
 * Whether a notification would be shown. A phone may still ask for permission when the first one
 * comes.
 */
export const canShowNotifications = async () =>
  isNative ? !(await findRefusal()) : checkPermission();

export interface NotificationMessage {
  title: string;
  body: string;
  /** The app's icon beside the message. Only in a browser. */
  icon?: string;
  /** Replaces the notification that has the same id. */
  id?: number;
  /** When a phone shows it, even if the app is closed. Without it the notification is shown at once. */
  at?: Date;
}

/** Random ids from 10,000 on, since the kinds of messages with a fixed id use lower ones. */
const anyId = () => 10_000 + (crypto.getRandomValues(new Uint32Array(1))[0]! % 95_000);

/**
 * Shows a notification through the page's worker if there is one, because Chrome on Android allows
 * nothing else. A tap on it opens the app.
 */
async function showInBrowser(title: string, options: NotificationOptions): Promise<void> {
  const worker = await navigator.serviceWorker?.getRegistration().catch(() => undefined);
  if (worker?.active) await worker.showNotification(title, options);
  else new Notification(title, options);
}

/**
 * Returns whether Android allows exact times. Otherwise a notification may come up to an hour late, and
 * asking for an exact time would open Android's settings.
 */
export async function canBeExact(): Promise<boolean> {
  const { LocalNotifications } = await notificationPlugin();
  const { exact_alarm } = await LocalNotifications.checkExactNotificationSetting();
  return exact_alarm === 'granted';
}

let onexact = () => {};
const hasLateReminders = async () => isNative && !(await canBeExact());

/** Follows whether reminders may come late, while something shows it. */
export const remindersMayBeLate: Readable<boolean> = readable(false, (set) => {
  const look = () => void hasLateReminders().then(set, () => {});
  look();
  onexact = look;
  return on(document, 'visibilitychange', look);
});

/** Opens the page of Android's settings on which the person can allow exact times. */
export async function askForExactTimes(): Promise<void> {
  const { LocalNotifications } = await notificationPlugin();
  await LocalNotifications.changeExactNotificationSetting();
  onexact();
}

/** Shows a notification. Never throws: if that fails, it is logged. */
export async function showNotification({
  title,
  body,
  icon,
  id,
  at,
}: NotificationMessage): Promise<void> {
  try {
    const isAllowed = (await checkPermission()) || (isNative && (await requestPermission()));
    if (!isAllowed) return console.warn('[notifications] permission denied');
    if (!isNative)
      return await showInBrowser(title, { body, icon, ...(id && { tag: String(id) }) });
    const notification = {
      id: id ?? anyId(),
      title,
      body,
      // This also wakes up a sleeping phone.
      ...(at && { schedule: { at, allowWhileIdle: true } }),
      isExactNotification: !!at && (await canBeExact()),
    };
    const { LocalNotifications } = await notificationPlugin();
    await LocalNotifications.schedule({ notifications: [notification] });
  } catch (error) {
    console.error('[notifications] schedule FAILED:', error);
  }
}

/** Cancels a notification that is scheduled on this phone. Never throws. */
export async function withdrawNotification(id: number): Promise<void> {
  if (!isNative) return;
  try {
    const { LocalNotifications } = await notificationPlugin();
    await LocalNotifications.cancel({ notifications: [{ id }] });
  } catch (error) {
    console.error('[notifications] cancel FAILED:', error);
  }
}
