/*
 * Gathers what the rest of the app uses of the account modules. The two imports here are types
 * only and load nothing: the wrappers at the end import ./gate and ./local-copy when they are
 * called. Connecting, leaving, fingerprints and the first account have to be imported from their
 * own modules, except for finishLeaving.
 */
import type { claimForServer as claim, setLocalOwner as keepLocally } from './local-copy';
import type { ensureLocalAccount as open } from './gate';

export { bulkSet, followSettings, sendWaitingSettings } from './send-settings';
export { askEnvLocks, followEnvLocks } from './env-locks';
export { finishLeaving } from './leave';
export { hasSettings, loadServerSettings } from './load-settings';
export { followOtherTabs, followServerSettings, followSessionEnd, restoreSession } from './follow';
export { checkSession, loadAuthState, setLocalUser, showAccount } from './session';
export { askAuthStatus, enterSession, endAllAccounts, lastStatus, signIn } from './sign-in';
export { logout } from './sign-out';
export {
  sessionToJoin,
  followSignInLink,
  handleOidcReturn,
  signInThrough,
} from './provider-sign-in';
export {
  secureCookiesBlocked,
  signInMethods,
  signInProblemReason,
  type AuthStatus,
  type SignInMethods,
  type SsoProvider,
} from './status';

// These modules are loaded on phones only.
export const ensureLocalAccount: typeof open = async (...values) =>
  (await import('./gate')).ensureLocalAccount(...values);
/**
 * The typeof keeps the signature equal to that of the real function, whose errors reject the
 * promise returned here.
 */
export const claimForServer: typeof claim = async (...values) =>
  (await import('./local-copy')).claimForServer(...values);
export const setLocalOwner: typeof keepLocally = async () =>
  (await import('./local-copy')).setLocalOwner();
