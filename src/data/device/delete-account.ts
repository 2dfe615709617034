import { get } from 'svelte/store';
import { clearSavedToken, isNative } from '@/app/runtime';
import { accountChanged, accountGate, endSession } from '@/app/session';
import { clearSettings, settingPrefix } from '@/app/settings';
import { isUnder } from '@/app/settings/storage';
import { removeAccount } from '@/data/api/account';
import { clearOffline, whileNothingIsSent } from '@/data/offline';
import { stopSync } from '@/data/sync';
import { clearCopy } from './clear-copy';
import { clearDrafts } from './drafts';

/** Ends the account for good, with all of it that is on this device. What still waited is never sent. */
export const deleteAccount = (): Promise<void> =>
  isNative ? whileCopyIsClosed(remove) : whileNothingIsSent(remove);

/** A phone neither writes nor sends then. */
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
  // It is gone: no failure from here on may say that it isn't.
  accountChanged();
  const isTheirs = isUnder(settingPrefix());
  const steps = [
    clearDrafts,
    // First, for what is still under way for this person then writes nothing more.
    endSession,
    // Nobody's, until the next one signs in.
    isNative ? () => clearCopy('null') : clearOffline,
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
