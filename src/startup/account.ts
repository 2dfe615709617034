import { currentUser, storedUserId } from '@/app/session';
import { ensureLocalAccount } from '@/data/account';
import { fullSync } from '@/data/sync';

/** A phone with a server shows its copy to whoever signs in once it is known to be theirs. */
export function followAccount(): void {
  let shownTo: string | null = null;
  currentUser.subscribe(async (user) => {
    // The one user of a server without accounts has no id stored, and may be whoever had one before.
    const who = user && `${storedUserId()} ${user.created_at}`;
    if (who === shownTo) return;
    shownTo = who;
    if (user && (await ensureLocalAccount(user))) await fullSync();
  });
}
