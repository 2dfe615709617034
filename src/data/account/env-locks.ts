import { getServerUrl, isNative } from '@/app/runtime';
import { currentUser } from '@/app/session';
import { readEnvLocks } from '@/data/api/account';
import { envLocks, type EnvLocks } from '@/app/settings';

/** Asks which settings the server's owner has fixed. Without an answer the last one holds. */
export async function askEnvLocks(): Promise<void> {
  if (isNative && !getServerUrl()) return;
  await readEnvLocks<EnvLocks>().then(envLocks.set, () => {});
}

/** Asked whenever somebody is signed in. */
export function followEnvLocks(): void {
  let asked: number | undefined;
  currentUser.subscribe((user) => {
    if (user?.id === asked) return;
    asked = user?.id;
    if (user) void askEnvLocks();
  });
}
