import { confirmDialog } from '@/app/notices';
import { getServerUrl } from '@/app/runtime';
import { forgetIdentities, serverInstanceId } from '@/app/server/identity';
import {
  accountChanged,
  accountGate,
  forgetServerCookies,
  readOwner,
  sameSession,
  serverKey,
  type AccountOwnerTag,
} from '@/app/session';
import {
  copySettingsOfPhone,
  DEVICE_PREFS,
  forgetSettingsOfPhone,
  getSetting,
  moveSettingScope,
  reloadSettingStores,
  settingPrefix,
  USER_PREFS,
} from '@/app/settings';
import { hasServerLostData, stopSync } from '@/data/sync';
import {
  dbClearUserData,
  dbCountUnsynced,
  dbKeepForNewServer,
  dbUpsertSettings,
  setMeta,
} from '@/db';
import { translate } from '@/i18n';
import { matchOwner, tagOf, type Account } from './owner';
import { withoutSecretValues } from './send-settings';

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
  /** Asks whether this many unsent changes of somebody else may be lost. */
  confirm?: (count: number) => Promise<boolean>;
  sameServer?: () => Promise<boolean>;
}

/** Ends everything that is under way between this phone and its server. */
async function forgetServer(...urls: string[]): Promise<void> {
  accountChanged();
  await stopSync().catch(() => {});
  await forgetServerCookies(...urls);
}

/**
 * Makes the phone's copy of the data belong to the account signed in. Returns false if it still
 * belongs to somebody else.
 */
export async function prepareLocalAccount(
  account: Account,
  { confirm = confirmDiscardChanges, sameServer = confirmSameServer }: Questions = {},
): Promise<boolean> {
  const isWanted = sameSession();
  const owner = await readOwner();
  const { same, ambiguous, ...match } = await matchOwner(owner, account, getServerUrl(), 3);
  // If a server has lost everything, its people had to make new accounts, maybe at a new address.
  const isLost = !same && !ambiguous && !owner?.local && (await hasServerLostData());
  const isNamesake =
    isLost && !!owner?.n && owner.n.toLowerCase() === account.username?.toLowerCase();
  const isBack = isNamesake && (owner?.s === serverKey() || (await sameServer()));
  const isTheirs = same || isBack || (!!ambiguous && (await sameServer()));
  const tag = isBack ? await newTagOf(account) : match.tag;
  if (!isWanted()) return false;
  const isNew = !!owner?.local && !owner.u;
  if (owner?.local) await bringSettings();
  if (isTheirs && !isNew) {
    if (tag) await mark(tag, owner);
    return true;
  }

  await forgetServer();
  const mine = JSON.stringify(await tagOf(account));
  if (owner?.local) {
    // The person of a phone alone brings their data to the server.
    await tellAllSettings();
    await dbKeepForNewServer(mine);
    return true;
  }
  const unsent = await dbCountUnsynced({ all: isLost });
  if (unsent && !(await confirm(unsent))) return false;
  if (!isWanted()) return false;
  accountChanged();
  await dbClearUserData(mine);
  return true;
}

/** Returns the tag for a new account on a server that has lost everything. */
function newTagOf(account: Account): Promise<AccountOwnerTag> {
  forgetIdentities();
  return serverInstanceId().then(() => tagOf(account));
}

/** Writes a new tag on the same copy, and moves its settings to the new server or account. */
async function mark(tag: AccountOwnerTag, before: AccountOwnerTag | null): Promise<void> {
  if (before?.s && (before.s !== tag.s || before.c !== tag.c)) {
    moveSettingScope(tag.u!, before.s, before.u);
    reloadSettingStores({ force: true });
  }
  await setMeta('account', JSON.stringify(tag));
}

/** Gives the settings of a phone alone to the account that its person has now. */
async function bringSettings(): Promise<void> {
  await copySettingsOfPhone(settingPrefix());
  forgetSettingsOfPhone();
  reloadSettingStores({ force: true });
}

/** Marks all settings as changed, because the server that the phone has now doesn't know any of them. */
async function tellAllSettings(): Promise<void> {
  const made = [...USER_PREFS].filter((key) => getSetting(key) !== null);
  const values = Object.fromEntries(made.map((key) => [key, getSetting(key)]));
  await dbUpsertSettings(withoutSecretValues(values));
}

interface Claim {
  /** Empties the copy, so that it is loaded from the server. */
  clear?: boolean;
  /** When the account was made. */
  created?: string | null;
}

/**
 * Gives a phone's data to an account. The next sync sends all of it. The phone's own settings stay
 * until it uses the server, and the account gets a copy of them.
 */
export async function claimForServer(
  url: string,
  id: number,
  { clear = false, created = null }: Claim = {},
): Promise<void> {
  closeGate();
  await forgetServer(url);
  const owner = await readOwner();
  const i = await serverInstanceId(url);
  const tag = JSON.stringify({ i, s: serverKey(url), u: id, c: created });
  const account = { id, created_at: created ?? undefined };
  await copySettingsOfPhone(settingPrefix(id, url), clear ? DEVICE_PREFS : undefined);
  if (clear) return dbClearUserData(tag);
  if (owner?.u && (await matchOwner(owner, account, url)).same)
    // The data came from this account, so the server knows its rows.
    return void (await setMeta('account', tag));
  await tellAllSettings();
  await dbKeepForNewServer(tag);
}

/** Gives the copy to a phone alone. The tag keeps its former owner, in case they come back. */
export async function setLocalOwner(): Promise<void> {
  closeGate();
  await forgetServer();
  await setMeta('account', JSON.stringify({ ...(await readOwner()), local: true }));
}

const closeGate = () => accountGate.set({ state: 'idle', key: null, error: null });
