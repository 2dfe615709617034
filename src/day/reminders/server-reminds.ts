import { getWay, isNative } from '@/app/runtime';
import { storedUserId } from '@/app/session';
import type { ReminderSettings } from '@/app/settings/reminding';
import { sendWaitingSettings } from '@/data/account';
import { writeSettings } from '@/data/api/account';
import { PUSH_FIELDS, readyService } from '@/domain/push-services';

/** Set while a server without accounts reminds of what this device has told it. */
const TOLD = '_serverReminds';
let told = '';

/**
 * Without accounts settings stay on their device. A server that reminds has to know them all the same: they
 * go there under a name of their own, so that no other device takes them for its settings.
 */
async function tell(wishes: ReminderSettings, isReady: boolean): Promise<void> {
  const text = JSON.stringify(wishes);
  if (text === told || (!isReady && !localStorage.getItem(TOLD))) return;
  const { timezone, ...others } = wishes;
  const push = Object.fromEntries(PUSH_FIELDS.map((field) => [field, wishes[field]]));
  const reminders = Object.fromEntries(Object.entries(others).filter(([key]) => !(key in push)));
  await writeSettings({ ...push, timezone, reminders });
  told = text;
  if (isReady) localStorage.setItem(TOLD, '1');
  else localStorage.removeItem(TOLD);
}

/** Whether the server has yet to hear how it reaches the person, for want of a network. */
async function isUnsent(): Promise<boolean> {
  await sendWaitingSettings();
  const { dbGetPendingSettings } = await import('@/db');
  const deciding: string[] = ['notifPushService', ...PUSH_FIELDS];
  return (await dbGetPendingSettings()).some(({ key }) => deciding.includes(key));
}

/**
 * Whether the server reminds the person, through a push service that is filled in. Until it has heard of that
 * nobody does but this device.
 */
export async function serverReminds(wishes: ReminderSettings): Promise<boolean> {
  if (getWay() === 'phone alone') return false;
  const isReady = !!readyService(wishes);
  try {
    if (!storedUserId()) await tell(wishes, isReady);
    else if (isReady && isNative && (await isUnsent())) return false;
    return isReady;
  } catch (error) {
    console.warn('[reminders] the server was not told:', (error as Error).message);
    return false;
  }
}
