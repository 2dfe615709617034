import { currentUser } from '@/app/session';
import { ensureLocalAccount } from '@/data/account';
import { fullSync } from '@/data/sync';

/** A phone with a server shows its copy to whoever signs in once it is known to be theirs. */
export function followAccount(): void {
  let shownTo: string | null = null;
  currentUser.subscribe(async (user) => {
    // The one user of a server without accounts has the id of its first account.
    const who = user && `${user.id} ${user.created_at}`;
    if (who === shownTo) return;
    shownTo = who;
    if (user && (await ensureLocalAccount(user))) await fullSync();
  });
}
