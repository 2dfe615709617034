import { getServerUrl, getWay, isNative } from '@/app/runtime';
import { storedUserId } from '@/app/session';
import type { ReminderSettings } from '@/app/settings/reminding';
import { sendWaitingSettings } from '@/data/account';
import { writeSettings } from '@/data/api/account';
import { isPushRefused } from '@/data/sync';
import { PUSH_SERVICE_FIELDS, readyService } from '@/domain/push-services';
import { deviceStorage } from '@/platform/browser-storage';

/** Holds the address of a server without accounts while it reminds with the settings of this device. */
const TOLD = '_serverReminds';
let told = '';

const address = () => getServerUrl() ?? '';
const wasTold = () => deviceStorage.read(TOLD) === address();

/**
 * Without accounts, settings stay on their device. But a server that reminds has to know them, so
 * they are sent under a name of their own, and no other device takes them over.
 */
async function tell(wishes: ReminderSettings, isReady: boolean): Promise<void> {
  const text = JSON.stringify(wishes);
  if (text === told || (!isReady && !wasTold())) return;
  const { timezone, ...rest } = wishes;
  const push = Object.fromEntries(PUSH_SERVICE_FIELDS.map((field) => [field, wishes[field]]));
  const reminders = Object.fromEntries(Object.entries(rest).filter(([key]) => !(key in push)));
  await writeSettings({ ...push, timezone, reminders });
  told = text;
  deviceStorage.write(TOLD, isReady ? address() : null);
}

/** Whether the server doesn't know the person's push service yet, because there was no connection. */
async function isUnsent(): Promise<boolean> {
  await sendWaitingSettings();
  const { dbGetPendingSettings } = await import('@/db');
  const deciding: string[] = ['notifPushService', ...PUSH_SERVICE_FIELDS];
  return (await dbGetPendingSettings()).some(({ key }) => deciding.includes(key));
}

/**
 * Whether the server reminds the person, which needs a push service with all its settings. Until
 * the server knows them, and while that service refuses its messages, this device does it.
 */
export async function serverReminds(wishes: ReminderSettings): Promise<boolean> {
  if (getWay() === 'phone alone') return false;
  const isReady = !!readyService(wishes);
  const arrives = async () => isReady && !(isNative && (await isPushRefused()));
  try {
    if (!storedUserId()) await tell(wishes, isReady);
    else if (isReady && isNative && (await isUnsent())) return false;
  } catch (error) {
    console.warn('[reminders] the server was not told:', (error as Error).message);
    // Away from home the server may be out of reach, but it still reminds.
    return wasTold() && arrives();
  }
  return arrives();
}
