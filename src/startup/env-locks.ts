import { getServerUrl, isNative } from '@/app/runtime';
import { request } from '@/app/server/request';
import { currentUser } from '@/app/session';
import { envLocks, type EnvLocks } from '@/app/settings';

/** Which settings the server's owner has fixed: asked for whenever somebody is signed in. */
export function followEnvLocks(): void {
  let asked: number | undefined;
  currentUser.subscribe((user) => {
    if (user?.id === asked) return;
    asked = user?.id;
    if (user && (!isNative || getServerUrl()))
      request<EnvLocks>('GET', '/api/app-config/env-locks').then(envLocks.set, () => {});
  });
}
