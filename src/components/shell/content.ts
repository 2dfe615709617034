interface Facts {
  nativeSetupPending: boolean;
  authLoaded: boolean;
  /** The server has accounts, nobody is signed in, and the screen isn't open to everybody. */
  loginRequired: boolean;
  /** The phone's copy is known to be that of the person signed in. */
  accountReady: boolean;
}

/** Decides what fills the window. */
export function windowContent(facts: Facts) {
  if (facts.nativeSetupPending) return 'setup';
  if (!facts.authLoaded) return 'nothing';
  if (facts.loginRequired) return 'sign-in';
  return facts.accountReady ? 'shell' : 'account check';
}
