import { getServerUrl } from '@/app/runtime';
import { knownInstanceId, serverInstanceId } from '@/app/server/identity';
import { serverKey, type AccountOwnerTag } from '@/app/session';
import type { CurrentUser } from '@/domain/records';

export type Account = Pick<CurrentUser, 'id' | 'created_at'> & { username?: string };

export interface Match {
  same: boolean;
  /** Only the person can tell: the address is another one, and the server's name is not known. */
  ambiguous?: boolean;
  /** How the copy is to be marked, where it isn't yet. */
  tag?: AccountOwnerTag;
}

/** The tag of an account's copy, without asking the server. */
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

/** Whether a copy is that of an account. Asks the server only if it is at another address than before. */
export async function matchOwner(
  owner: AccountOwnerTag | null,
  account: Account,
  url = getServerUrl(),
  tries = 1,
): Promise<Match> {
  if (!owner?.u) return { same: true, tag: await tagOf(account, url) };
  const { id, created_at: created, username } = account;
  // The moment outlives the number: who is without an account for a while gets a new one.
  const isTheirs = owner.c && created ? owner.c === created : String(owner.u) === String(id);
  if (!isTheirs) return { same: false };

  const s = serverKey(url);
  const before = owner.i ?? null;
  const tag = { i: before, s, u: id, c: owner.c ?? created ?? null, n: username ?? owner.n };
  if (owner.s === s) {
    // Heard since: by it the server is known again at another address.
    tag.i ??= await knownInstanceId(url);
    const isMarked =
      !owner.local && (['i', 'u', 'c', 'n'] as const).every((key) => owner[key] === tag[key]);
    return { same: true, tag: isMarked ? undefined : tag };
  }
  const i = await serverInstanceId(url, { tries });
  // The phone may have heard it after the copy was marked.
  const was = before ?? (await knownInstanceId(owner.s));
  if (!i || !was) return { same: false, ambiguous: true, tag: { ...tag, i: i ?? was } };
  return i === was ? { same: true, tag: { ...tag, i } } : { same: false };
}
