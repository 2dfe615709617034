import { accountGeneration } from '@/app/session';

/** Whoever began this has gone; nobody else hears of it. */
export class AccountChanged extends Error {}

/** Throws from the moment on at which somebody else is here. */
export function accountCheck(): () => void {
  const account = accountGeneration();
  return () => {
    if (accountGeneration() !== account) throw new AccountChanged();
  };
}
