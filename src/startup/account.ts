import { currentUser, storedUserId } from '@/app/session';
import { ensureLocalAccount } from '@/data/account';
import { fullSync } from '@/data/sync';

/** On a phone with a server, shows the data to the person who signs in, once it is known to be theirs. */
export function followAccount(): void {
  let shownTo: string | null = null;
  currentUser.subscribe(async (user) => {
    // The user of a server without accounts has no stored id. They may be the same person who had
    // an account before.
    const who = user && `${storedUserId()} ${user.created_at}`;
    if (who === shownTo) return;
    shownTo = who;
    if (user && (await ensureLocalAccount(user))) await fullSync();
  });
}
