import { getServerUrl } from '@/app/runtime';
import { knownInstanceId, serverInstanceId } from '@/app/server/identity';
import { serverKey, type AccountOwnerTag } from '@/app/session';
import type { CurrentUser } from '@/domain/records';

export type Account = Pick<CurrentUser, 'id' | 'created_at'> & { username?: string };

export interface OwnerMatch {
  same: boolean;
  /**
   * Only the person can say whether it is the same server: its address is different, and its name
   * isn't known.
   */
  ambiguous?: boolean;
  /** The tag that the copy should get, if it doesn't have it yet. */
  tag?: AccountOwnerTag;
}

/** Returns the tag for an account's copy, without asking the server. */
export const tagOf = async (
  { id, created_at, username }: Account,
  url = getServerUrl(),
): Promise<AccountOwnerTag> => ({
  i: await knownInstanceId(url),
  s: serverKey(url),
  u: id,
  c: created_at ?? null,
  n: username ?? null,
});

/** Returns whether a copy belongs to an account. Asks the server only if its address has changed. */
export async function matchOwner(
  owner: AccountOwnerTag | null,
  account: Account,
  url = getServerUrl(),
  tries = 1,
): Promise<OwnerMatch> {
  if (!owner?.u) return { same: true, tag: await tagOf(account, url) };
  const { id, created_at: created, username } = account;
  // The moment at which the account was made counts more than its id, because a server that gives
  // up its accounts and makes them again gives new ids.
  const isTheirs = owner.c && created ? owner.c === created : String(owner.u) === String(id);
  if (!isTheirs) return { same: false };

  const s = serverKey(url);
  const before = owner.i ?? null;
  const tag = { i: before, s, u: id, c: owner.c ?? created ?? null, n: username ?? owner.n };
  if (owner.s === s) {
    // The phone may have learnt the server's name since. It identifies the server at another address.
    tag.i ??= await knownInstanceId(url);
    const isMarked =
      !owner.local && (['i', 'u', 'c', 'n'] as const).every((key) => owner[key] === tag[key]);
    return { same: true, tag: isMarked ? undefined : tag };
  }
  const i = await serverInstanceId(url, { tries });
  // The phone may have learnt the name after the copy got its tag.
  const was = before ?? (await knownInstanceId(owner.s));
  if (!i || !was) return { same: false, ambiguous: true, tag: { ...tag, i: i ?? was } };
  return i === was ? { same: true, tag: { ...tag, i } } : { same: false };
}
