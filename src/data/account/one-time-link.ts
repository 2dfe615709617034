import { signInProblem } from '@/app/session';
import type { OpenedSession } from '@/data/api/account';
import { payOwedSignOut } from './owed-sign-out';
import { askAuthStatus, enter } from './sign-in';
import { signInProblemReason } from './status';

/**
 * Signs in whoever a link has let in. Answers false when the browser did not keep the session: the
 * sign-in page then says why.
 */
export async function enterByLink(open: () => Promise<OpenedSession>): Promise<boolean> {
  await payOwedSignOut();
  const isHeld = await enter(await open());
  const status = isHeld || (await askAuthStatus().catch(() => ({})));
  signInProblem.set(status === true ? null : signInProblemReason(status));
  return isHeld;
}
