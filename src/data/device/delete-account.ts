import { get } from 'svelte/store';
import { clearSavedToken, isNative } from '@/app/runtime';
import { accountChanged, accountGate, endSession } from '@/app/session';
import { clearSettings, settingPrefix } from '@/app/settings';
import { isUnder } from '@/app/settings/storage';
import { removeAccount } from '@/data/api/account';
import { clearOffline, currentPerson, whileNothingIsSent } from '@/data/offline';
import { stopSync } from '@/data/sync';
import { clearCopy } from './clear-copy';
import { clearDrafts } from './drafts';

/**
 * Deletes the account for good, with all its data on this device. Changes that weren't sent yet are
 * lost.
 */
export const deleteAccount = (): Promise<void> =>
  isNative ? whileCopyIsClosed(remove) : whileNothingIsSent(remove);

/** During this a phone neither writes nor sends anything. */
async function whileCopyIsClosed(work: () => Promise<void>): Promise<void> {
  const before = get(accountGate);
  accountGate.set({ state: 'signing_out', key: null, error: null });
  try {
    await stopSync();
    await work();
  } catch (error) {
    accountGate.set(before);
    throw error;
  }
}

async function remove(): Promise<void> {
  await removeAccount();
  // The account is deleted now. If something fails from here on, it must not look as if it still existed.
  accountChanged();
  const isTheirs = isUnder(settingPrefix());
  const person = currentPerson();
  const steps = [
    clearDrafts,
    // This comes first, so that work which still goes on for this person writes nothing more.
    endSession,
    // The phone's copy belongs to nobody until somebody signs in.
    isNative ? () => clearCopy('null') : () => clearOffline(person),
    () => clearSettings(isTheirs),
    clearSavedToken,
  ];
  for (const step of steps)
    try {
      await step();
    } catch (error) {
      console.warn('[account] not all of it could be removed:', (error as Error).message);
    }
}
