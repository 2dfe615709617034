/*
 * Creates the first account from the wizard's answers and records whether the browser kept the
 * session. `makesFirstAccount` is true while the request runs, and `signInProblem` receives the
 * reason if no session is held. Failures are rethrown with a translated text and the original
 * error as their cause.
 */
import { ServerError } from '@/app/server/request';
import { makesFirstAccount, signInProblem } from '@/app/session';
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
  // Throws before the flag is raised, so a weak password leaves nothing to undo.
  const weakness = validatePassword(password, translate);
  if (weakness) throw new Error(weakness);
  const account = { username, password, full_name: fullName, nickname, email };
  const end = () => makesFirstAccount.set(false);
  makesFirstAccount.set(true);
  try {
    const isHeld = await makeFirstAccount(account);
    // `status` is true if the session is held. Otherwise it is the server's answer, or an empty
    // object if that request fails too, so the account that was made isn't reported as failed.
    const status = isHeld || (await askAuthStatus().catch(() => ({})));
    signInProblem.set(status === true ? null : signInProblemReason(status));
    end();
    return isHeld;
  } catch (error) {
    const { offline, status } = error instanceof ServerError ? error : {};
    // Here the flag stays up until the next change of the hash, instead of falling with the error.
    if (offline) {
      addEventListener('hashchange', end, { once: true });
      throw new Error(translate('wizard.usermgmt.offline'), { cause: error });
    }
    end();
    // Somebody else has made the first account meanwhile, so the sign-in page has to be shown.
    if (status === 403) void checkSession();
    throw new Error(refusalText(error, 'settings.users.err_registration_failed'), { cause: error });
  }
}
