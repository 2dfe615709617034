/** To whom the data in the phone's database belongs. */
export interface AccountOwnerTag {
  /** The data belongs to a phone alone. The other fields then say whose it was before. */
  local?: true;
  /** The name that the server gives itself. */
  i?: string | null;
  /** The server's address. */
  s?: string;
  u?: number | string;
  /** When the account was made, because a new account may get an old one's id. */
  c?: string | null;
  /** The user name. It identifies the person on a server that has lost all accounts. */
  n?: string | null;
}

/** Returns null if the data belongs to nobody yet. */
export async function readOwner(): Promise<AccountOwnerTag | null> {
  const { getMeta } = await import('@/db/meta');
  const tag = await getMeta('account');
  try {
    return JSON.parse(tag ?? 'null');
  } catch {
    return null;
  }
}
