import { on } from 'svelte/events';
import { readable, type Readable } from 'svelte/store';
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

/** The question that the person has yet to answer: whoever else wants to know waits for it. */
let asking: Promise<boolean> | undefined;
let onasked = () => {};

export async function checkPermission(): Promise<boolean> {
  await asking?.catch(() => {});
  if (isNative) {
    const { LocalNotifications } = await service();
    return (await LocalNotifications.checkPermissions()).display === 'granted';
  }
  return globalThis.Notification?.permission === 'granted';
}

async function ask(): Promise<boolean> {
  if (isNative) {
    const { LocalNotifications } = await service();
    return (await LocalNotifications.requestPermissions()).display === 'granted';
  }
  return (await globalThis.Notification?.requestPermission()) === 'granted';
}

export function requestPermission(): Promise<boolean> {
  asking ??= ask().finally(() => {
    asking = undefined;
    onasked();
  });
  return asking;
}

/** Why nothing shows here: the address has no https, the browser can't, or somebody has said no. */
export type Refusal = 'http' | 'browser' | 'page' | 'phone';

async function findRefusal(): Promise<Refusal | null> {
  await asking?.catch(() => {});
  if (isNative) {
    const { LocalNotifications } = await service();
    return (await LocalNotifications.checkPermissions()).display === 'denied' ? 'phone' : null;
  }
  if (globalThis.isSecureContext === false) return 'http';
  if (!globalThis.Notification) return 'browser';
  return Notification.permission === 'denied' ? 'page' : null;
}

/** The same for as long as somebody looks: they may change their mind elsewhere, and come back. */
export const refusal: Readable<Refusal | null> = readable<Refusal | null>(null, (set) => {
  const look = () => void findRefusal().then(set, () => {});
  look();
  onasked = look;
  return on(document, 'visibilitychange', look);
});

/** Whether a message would show here; a phone still asks when the first one comes. */
export const canShow = async () => (isNative ? !(await findRefusal()) : checkPermission());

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
