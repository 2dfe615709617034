import { readOwner } from '@/app/session';
import { clearSettings } from '@/app/settings';
import { isSetting } from '@/app/settings/storage';
import { useAlone } from '@/data/account/connect';
import { dbCountByKind, dbCountUnsynced, type Counts } from '@/db';
import { clearCopy } from './clear-copy';
import { clearDrafts } from './drafts';

const isAccounts = async () => {
  const owner = await readOwner();
  return !!owner?.u && !owner.local;
};

/** What an account has on this phone, and how much of it no server has heard of; null when that is nothing. */
export async function countOfAccount(): Promise<{ counts: Counts; unsent: number } | null> {
  if (!(await isAccounts())) return null;
  // They came from the server with the rest.
  const counts = { ...(await dbCountByKind()), settings: 0 };
  const isEmpty = Object.values(counts).every((count) => !count);
  return isEmpty ? null : { counts, unsent: await dbCountUnsynced() };
}

/**
 * Goes on without a server. Whoever has not signed in gets to see nothing of an account: the phone begins
 * as on its first day.
 */
export async function beginAlone(): Promise<void> {
  if (await isAccounts()) {
    clearDrafts();
    await clearSettings(isSetting);
    await clearCopy(JSON.stringify({ local: true }));
  }
  await useAlone();
}
