import { signInProblem } from '@/app/session';
import type { OpenedSession } from '@/data/api/account';
import { payOwedSignOut } from './owed-sign-out';
import { askAuthStatus, enter } from './sign-in';
import { signInMethods, signInProblemReason, type AuthStatus } from './status';

/**
 * Signs in whoever a link has let in, and answers where they go on. Where the browser did not keep the session,
 * the sign-in page says why.
 */
export async function enterByLink(open: () => Promise<OpenedSession>) {
  await payOwedSignOut();
  const isHeld = await enter(await open());
  const status = await askAuthStatus().catch((): AuthStatus => ({}));
  signInProblem.set(isHeld ? null : signInProblemReason(status));
  // Where passwords let nobody in, only a linked account does so a second time.
  return { isHeld, next: signInMethods(status).password ? '/' : '/profile' };
}
