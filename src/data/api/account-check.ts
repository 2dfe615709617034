import { accountGeneration } from '@/app/session';

/** Thrown to end work that somebody began who is no longer signed in. */
export class AccountChanged extends Error {}

/** Returns a function that throws once somebody else is signed in. */
export function accountCheck(): () => void {
  const account = accountGeneration();
  return () => {
    if (accountGeneration() !== account) throw new AccountChanged();
  };
}
