import { loadAuthToken } from '@/app/runtime';
import { startSettings } from '@/app/settings';
import { followSettings, openSession } from '@/data/account';
import { fullSync, startNetworkMonitor } from '@/data/sync';
import { installDay } from '@/day';
import { followAccount } from '@/startup/account';

/** What the app on a phone does when it is opened, but for its screens. */
export async function open() {
  await startSettings();
  await loadAuthToken();
  installDay();
  await startNetworkMonitor();
  followAccount();
  followSettings();
  await openSession();
  return { sync: () => fullSync(false, true) };
}
