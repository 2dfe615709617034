/** Whose data the phone's database holds. */
export interface AccountOwnerTag {
  /** A phone alone has it. The rest then says whose it was before. */
  local?: true;
  /** The server, by the name it gives itself. */
  i?: string | null;
  /** The server, by its address. */
  s?: string;
  u?: number | string;
  /** When the account was made: a new one may have an old one's id. */
  c?: string | null;
  /** What its person signs in as. By it they are known again on a server that has lost everything. */
  n?: string | null;
}

/** null when it is nobody's yet. */
export async function readOwner(): Promise<AccountOwnerTag | null> {
  const { getMeta } = await import('@/db/meta');
  const kept = await getMeta('account');
  try {
    return JSON.parse(kept ?? 'null');
  } catch {
    return null;
  }
}
