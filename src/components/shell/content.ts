interface Facts {
  nativeSetupPending: boolean;
  authLoaded: boolean;
  /** Whether somebody has to sign in before this screen can be shown. */
  loginRequired: boolean;
  /** Whether the phone's data is known to belong to the person who is signed in. */
  accountReady: boolean;
}

/** Returns what the window shows. */
export function windowContent(facts: Facts) {
  if (facts.nativeSetupPending) return 'setup';
  if (!facts.authLoaded) return 'nothing';
  if (facts.loginRequired) return 'sign-in';
  return facts.accountReady ? 'shell' : 'account check';
}
