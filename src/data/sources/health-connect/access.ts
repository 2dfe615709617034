import { logVerbose } from '@/app/diagnostics';
import { openBrowser } from '@/platform/browser';
import { HealthConnect, readsHealthData, type Permissions } from '@/platform/health-connect';
import { RECORD_TYPES } from './record-types';

const STORE_PAGE =
  'https://play.google.com/store/apps/details?id=com.google.android.apps.healthdata';

const NONE: Permissions = { read: [], write: [] };

/** Returns "Available", "NotInstalled", or another word on devices without Health Connect. */
export async function checkAvailability(): Promise<string> {
  if (!readsHealthData()) return 'NotSupported';
  const { availability } = await HealthConnect.checkAvailability().catch(() => ({
    availability: 'NotSupported',
  }));
  return availability;
}

/** Returns the record types that the app may read now. */
export const getGrantedPermissions = async (): Promise<Permissions> =>
  readsHealthData() ? HealthConnect.getGrantedPermissions().catch(() => NONE) : NONE;

/**
 * Asks for permissions. If the phone doesn't know one of the names, it refuses all, so then each is
 * asked for alone.
 */
async function ask(read: string[]): Promise<void> {
  try {
    await HealthConnect.requestPermissions({ read, write: [] });
  } catch (error) {
    if (read.length === 1)
      return logVerbose(`[health-connect] no permission for ${read[0]}:`, (error as Error).message);
    for (const name of read) await ask([name]);
  }
}

/** Asks the person for missing permissions, and returns what the app may read now. */
export async function requestPermissions(): Promise<Permissions> {
  const before = await getGrantedPermissions();
  const missing = Object.keys(RECORD_TYPES).filter((name) => !before.read.includes(name));
  if (!readsHealthData() || !missing.length) return before;
  await ask(missing);
  const granted = await getGrantedPermissions();
  // After two refusals the phone doesn't ask again. The person can change that on this page.
  if (!granted.read.length) await openBrowser(STORE_PAGE).catch(() => {});
  return granted;
}
