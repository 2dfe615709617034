import { get } from 'svelte/store';
import { accountGate, accountReadyFor, currentUser } from '@/app/session';
import { ensureLocalAccount } from '@/data/account';
import { fullSync } from '@/data/sync';

/** A phone with a server shows its copy to whoever signs in once it is known to be theirs. */
export function followAccount(): void {
  currentUser.subscribe(async (user) => {
    // Not by the id alone: the one user of a server without accounts has that of its first account.
    if (!user || accountReadyFor(get(accountGate), user.id)) return;
    if (await ensureLocalAccount(user)) await fullSync();
  });
}
