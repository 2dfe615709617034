import { signInProblem } from '@/app/session';
import type { OpenedSession } from '@/data/api/account';
import { payOwedSignOut } from './owed-sign-out';
import { askAuthStatus, enterSession } from './sign-in';
import { signInMethods, signInProblemReason, type AuthStatus } from './status';

/**
 * Signs in with what a link has opened, and returns the screen to show next. If the browser didn't keep the
 * session, the sign-in page says why.
 */
export async function enterByLink(open: () => Promise<OpenedSession>) {
  await payOwedSignOut();
  const isHeld = await enterSession(await open());
  const status = await askAuthStatus().catch((): AuthStatus => ({}));
  signInProblem.set(isHeld ? null : signInProblemReason(status));
  // If passwords are switched off, the person has to link another account to be able to sign in again.
  return { isHeld, next: signInMethods(status).password ? '/' : '/profile' };
}
