import { getServerUrl, isNative } from '@/app/runtime';
import { currentUser } from '@/app/session';
import { readEnvLocks } from '@/data/api/account';
import { envLocks, type EnvLocks } from '@/app/settings';

/**
 * Asks which settings the server's configuration fixes. Without an answer the last one stays in
 * effect.
 */
export async function askEnvLocks(): Promise<void> {
  if (isNative && !getServerUrl()) return;
  await readEnvLocks<EnvLocks>().then(envLocks.set, () => {});
}

/** Asks again whenever somebody has signed in. */
export function followEnvLocks(): void {
  let asked: number | undefined;
  currentUser.subscribe((user) => {
    if (user?.id === asked) return;
    asked = user?.id;
    if (user) void askEnvLocks();
  });
}
