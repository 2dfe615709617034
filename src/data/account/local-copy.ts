import { confirmDialog } from '@/app/notices';
import { getServerUrl } from '@/app/runtime';
import { serverInstanceId } from '@/app/server/identity';
import {
  accountChanged,
  accountGate,
  forgetServerCookies,
  readOwner,
  sameSession,
  serverKey,
  type AccountOwnerTag,
} from '@/app/session';
import { moveSettingScope, reloadSettingStores } from '@/app/settings';
import { stopSync } from '@/data/sync';
import { dbClearUserData, dbCountUnsynced, dbKeepForNewServer, setMeta } from '@/db';
import { translate } from '@/i18n';
import { matchOwner, tagOf, type Account } from './owner';

const confirmSameServer = () =>
  confirmDialog({
    title: translate('sync.same_server_title'),
    message: translate('sync.same_server'),
    confirmText: translate('sync.same_server_yes'),
    cancelText: translate('sync.same_server_no'),
  });

const confirmDiscardChanges = (count: number) =>
  confirmDialog({
    title: translate('sync.switch_account_waiting_title'),
    message: translate('sync.switch_account_waiting', { count }),
    confirmText: translate('sync.switch_account_anyway'),
    dangerous: true,
  });

export interface Questions {
  /** Whether this many changes of somebody else may be lost. */
  confirm?: (count: number) => Promise<boolean>;
  sameServer?: () => Promise<boolean>;
}

/** Whatever was under way between this phone and its server ends here. */
async function forgetServer(...urls: string[]): Promise<void> {
  accountChanged();
  await stopSync().catch(() => {});
  await forgetServerCookies(...urls);
}

/** Makes the phone's copy that of the account signed in. False when it stays somebody else's. */
export async function prepareLocalAccount(
  account: Account,
  { confirm = confirmDiscardChanges, sameServer = confirmSameServer }: Questions = {},
): Promise<boolean> {
  const isWanted = sameSession();
  const owner = await readOwner();
  const { same, ambiguous, tag } = await matchOwner(owner, account, getServerUrl(), 3);
  const isTheirs = same || (!!ambiguous && (await sameServer()));
  if (!isWanted()) return false;
  const isNew = !!owner?.local && !owner.u;
  if (isTheirs && !isNew) {
    if (tag) await mark(tag, owner);
    return true;
  }

  await forgetServer();
  const mine = JSON.stringify(await tagOf(account));
  if (owner?.local) {
    // The person of a phone alone takes along what they have.
    await dbKeepForNewServer({}, mine);
    return true;
  }
  const unsent = await dbCountUnsynced();
  if (unsent && !(await confirm(unsent))) return false;
  if (!isWanted()) return false;
  accountChanged();
  await dbClearUserData(mine);
  return true;
}

/** The same copy under another name. Its settings follow when the server has moved. */
async function mark(tag: AccountOwnerTag, before: AccountOwnerTag | null): Promise<void> {
  if (before?.s && before.s !== tag.s) {
    moveSettingScope(tag.u!, before.s);
    reloadSettingStores({ force: true });
  }
  await setMeta('account', JSON.stringify(tag));
}

interface Claim {
  /** The copy is emptied, and filled by the server. */
  clear?: boolean;
  /** What an upload has carried to the server already. */
  uploaded?: Parameters<typeof dbKeepForNewServer>[0] | null;
  /** When the account was made. */
  created?: string | null;
}

/** Connects what a phone holds to an account: all of it goes up with the next push. */
export async function claimForServer(
  url: string,
  id: number,
  { clear = false, uploaded, created = null }: Claim = {},
): Promise<void> {
  closeGate();
  await forgetServer(url);
  const owner = await readOwner();
  const i = await serverInstanceId(url);
  const tag = JSON.stringify({ i, s: serverKey(url), u: id, c: created });
  const account = { id, created_at: created ?? undefined };
  const hasUploaded = Object.values(uploaded ?? {}).some((ids) => ids?.length);
  if (clear) await dbClearUserData(tag);
  else if (owner?.u && !hasUploaded && (await matchOwner(owner, account, url)).same)
    // Back where it came from: the server knows its rows.
    await setMeta('account', tag);
  else await dbKeepForNewServer(uploaded ?? {}, tag);
}

/** Leaves the copy to a phone alone. It remembers whose it was, in case they come back. */
export async function setLocalOwner(): Promise<void> {
  closeGate();
  await forgetServer();
  await setMeta('account', JSON.stringify({ ...(await readOwner()), local: true }));
}

const closeGate = () => accountGate.set({ state: 'idle', key: null, error: null });
