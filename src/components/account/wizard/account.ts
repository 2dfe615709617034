import { ServerError } from '@/app/server/request';
import { signInProblem } from '@/app/session';
import { askAuthStatus, checkSession, signInProblemReason } from '@/data/account';
import { makeFirstAccount } from '@/data/account/first-account';
import { validatePassword } from '@/domain/passwords';
import { translate } from '@/i18n';
import { refusalText } from '../refusal';
import type { Answers } from './answers.svelte';

/** Returns false if the browser didn't keep the session. The sign-in page then says why. */
export async function openAccount(
  answers: Pick<Answers, 'username' | 'password' | 'fullName' | 'nickname' | 'email'>,
): Promise<boolean> {
  const { username, password, fullName, nickname, email } = answers;
  const weakness = validatePassword(password, translate);
  if (weakness) throw new Error(weakness);
  const account = { username, password, full_name: fullName, nickname, email };
  try {
    const isHeld = await makeFirstAccount(account);
    const status = isHeld || (await askAuthStatus().catch(() => ({})));
    signInProblem.set(status === true ? null : signInProblemReason(status));
    return isHeld;
  } catch (error) {
    const { offline, status } = error instanceof ServerError ? error : {};
    if (offline) throw new Error(translate('wizard.usermgmt.offline'), { cause: error });
    // Somebody else has made the first account meanwhile, so the sign-in page has to be shown.
    if (status === 403) void checkSession();
    throw new Error(refusalText(error, 'settings.users.err_registration_failed'), { cause: error });
  }
}
