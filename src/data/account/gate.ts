import { get } from 'svelte/store';
import { serverInstanceId } from '@/app/server/identity';
import { accountGate, accountReadyFor, gateKey, sameSession, signedInId } from '@/app/session';
import { prepareLocalAccount, type Questions } from './local-copy';
import type { Account } from './owner';
import { logout } from './sign-out';

interface Options extends Questions {
  /** Called if the person refuses to lose somebody else's unsent changes. */
  signOut?: () => Promise<void>;
}

let running: { isWanted: () => boolean; ready: Promise<boolean> } | undefined;

/**
 * Checks that the phone's copy of the data belongs to the person signed in, and opens it to them.
 * Returns false if it stays closed. One check runs at a time: a second call for the same person
 * gets the same answer, one for another person waits.
 */
export function ensureLocalAccount(account: Account, options?: Options): Promise<boolean> {
  if (running?.isWanted()) return running.ready;
  if (!running && accountReadyFor(get(accountGate), account.id)) return Promise.resolve(true);
  const isSameSession = sameSession();
  // The person who was signed in when this was called may be gone before it runs.
  const isWanted = () => isSameSession() && signedInId() === account.id;
  const before = running?.ready;
  const claim = {
    isWanted,
    ready: Promise.resolve(before)
      .then(() => open(account, isWanted, options))
      .finally(() => {
        if (running === claim) running = undefined;
      }),
  };
  running = claim;
  return claim.ready;
}

async function open(
  account: Account,
  isWanted: () => boolean,
  { signOut = logout, ...questions }: Options = {},
): Promise<boolean> {
  if (!isWanted()) return false;
  const key = gateKey(account.id);
  accountGate.set({ state: 'checking', key, error: null });
  try {
    const ready = await prepareLocalAccount(account, questions);
    if (!isWanted()) return false;
    accountGate.set({ state: ready ? 'ready' : 'signing_out', key, error: null });
    if (ready) {
      // Asks for the name that the server gives itself. By it the phone recognises the server after
      // a move.
      serverInstanceId().catch(() => {});
      return true;
    }
  } catch (error) {
    console.error('[account] the copy could not be checked:', error);
    if (isWanted()) accountGate.set({ state: 'error', key, error: (error as Error).message });
    return false;
  }
  await signOut().catch(() => {});
  accountGate.set({ state: 'idle', key: null, error: null });
  return false;
}
