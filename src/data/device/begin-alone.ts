import { readOwner } from '@/app/session';
import { clearSettings } from '@/app/settings';
import { isSetting } from '@/app/settings/storage';
import { useAlone } from '@/data/account/connect';
import { dbCountByKind, dbCountUnsynced, type DataCounts } from '@/db';
import { clearCopy } from './clear-copy';
import { clearDrafts } from './drafts';

const isAccounts = async () => {
  const owner = await readOwner();
  return !!owner?.u && !owner.local;
};

/**
 * Returns how many records of an account are on this phone, and how many of them no server has.
 * Returns null if there are none.
 */
export async function countOfAccount(): Promise<{ counts: DataCounts; unsent: number } | null> {
  if (!(await isAccounts())) return null;
  // The settings came from the server, so they aren't counted.
  const counts = { ...(await dbCountByKind()), settings: 0 };
  const isEmpty = Object.values(counts).every((count) => !count);
  return isEmpty ? null : { counts, unsent: await dbCountUnsynced() };
}

/**
 * Makes a phone work without a server. People who haven't signed in must not see the data of an
 * account, so that is deleted.
 */
export async function beginAlone(): Promise<void> {
  if (await isAccounts()) {
    clearDrafts();
    await clearSettings(isSetting);
    await clearCopy(JSON.stringify({ local: true }));
  }
  await useAlone();
}
