import { logVerbose } from '@/app/diagnostics';
import { openBrowser } from '@/platform/browser';
import { HealthConnect, type Permissions } from '@/platform/health-connect';
import { isNative } from '@/platform/native';
import { RECORD_TYPES } from './record-types';

const STORE_PAGE =
  'https://play.google.com/store/apps/details?id=com.google.android.apps.healthdata';

const NONE: Permissions = { read: [], write: [] };

/** "Available", "NotInstalled", or anything else where there is no such thing. */
export async function checkAvailability(): Promise<string> {
  if (!isNative) return 'NotSupported';
  const { availability } = await HealthConnect.checkAvailability().catch(() => ({
    availability: 'NotSupported',
  }));
  return availability;
}

/** The record types that the app may read now. */
export const getGrantedPermissions = async (): Promise<Permissions> =>
  isNative ? HealthConnect.getGrantedPermissions().catch(() => NONE) : NONE;

/** One name that this phone doesn't know makes it refuse all: then each is asked for alone. */
async function ask(read: string[]): Promise<void> {
  try {
    await HealthConnect.requestPermissions({ read, write: [] });
  } catch (error) {
    if (read.length === 1)
      return logVerbose(`[health-connect] no permission for ${read[0]}:`, (error as Error).message);
    for (const name of read) await ask([name]);
  }
}

/** Asks the person for what is missing, and answers what the app may read then. */
export async function requestPermissions(): Promise<Permissions> {
  const before = await getGrantedPermissions();
  const missing = Object.keys(RECORD_TYPES).filter((name) => !before.read.includes(name));
  if (!isNative || !missing.length) return before;
  await ask(missing);
  const granted = await getGrantedPermissions();
  // A phone asks nobody again who has refused twice: its switches are behind this page.
  if (!granted.read.length) await openBrowser(STORE_PAGE).catch(() => {});
  return granted;
}
