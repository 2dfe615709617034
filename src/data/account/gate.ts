import { get } from 'svelte/store';
import { serverInstanceId } from '@/app/server/identity';
import { accountGate, accountReadyFor, gateKey, sameSession, signedInId } from '@/app/session';
import { prepareLocalAccount, type Questions } from './local-copy';
import type { Account } from './owner';
import { logout } from './sign-out';

interface Options extends Questions {
  /** For who will not give up somebody else's changes. */
  signOut?: () => Promise<void>;
}

let running: { isWanted: () => boolean; ready: Promise<boolean> } | undefined;

/**
 * Opens the phone's copy to the person signed in; false when it stays closed. One check runs at a
 * time: the same person's is shared, another's waits for its end.
 */
export function ensureLocalAccount(account: Account, options?: Options): Promise<boolean> {
  if (running?.isWanted()) return running.ready;
  if (!running && accountReadyFor(get(accountGate), account.id)) return Promise.resolve(true);
  const isSameSession = sameSession();
  // Whoever was signed in when this was called may have gone before it runs.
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
      // By the name that it gives itself the server is known again when it has moved.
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
