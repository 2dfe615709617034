import { isNative } from './native';

/*
 * What the device shows outside the app. On a phone the person is asked when the first message comes;
 * a browser shows nothing until they have allowed it, which only a tap may ask for.
 */

const service = async () => (await import('@capacitor/local-notifications')).LocalNotifications;

export async function checkPermission(): Promise<boolean> {
  if (isNative) return (await (await service()).checkPermissions()).display === 'granted';
  return globalThis.Notification?.permission === 'granted';
}

export async function requestPermission(): Promise<boolean> {
  if (isNative) return (await (await service()).requestPermissions()).display === 'granted';
  return (await globalThis.Notification?.requestPermission()) === 'granted';
}

export interface Message {
  title: string;
  body: string;
  /** The app's picture beside it, in a browser. */
  icon?: string;
  /** One with the same number takes the place of the one before. */
  id?: number;
}

/** The numbers that no other kind of message uses. */
const anyId = () => 5000 + (crypto.getRandomValues(new Uint32Array(1))[0]! % 100_000);

/** Never throws: a message that can't be shown is noted in the log. */
export async function showNotification({ title, body, icon, id }: Message): Promise<void> {
  try {
    const isAllowed = (await checkPermission()) || (isNative && (await requestPermission()));
    if (!isAllowed) return console.warn('[notifications] permission denied');
    if (isNative)
      await (await service()).schedule({ notifications: [{ id: id ?? anyId(), title, body }] });
    else new Notification(title, { body, icon });
  } catch (error) {
    console.error('[notifications] schedule FAILED:', error);
  }
}
