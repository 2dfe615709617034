import { authLoaded, currentUser, LOCAL_USER } from '@/app/session';

/** Nobody has to sign in yet: whoever holds the device is its one user. */
export function openSession(): void {
  currentUser.set(LOCAL_USER);
  authLoaded.set(true);
}
