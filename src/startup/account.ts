import { currentUser } from '@/app/session';
import { ensureLocalAccount } from '@/data/account';
import { fullSync } from '@/data/sync';

/** A phone with a server shows its copy to whoever signs in once it is known to be theirs. */
export function followAccount(): void {
  let shownTo: number | undefined;
  currentUser.subscribe(async (user) => {
    if (user?.id === shownTo) return;
    shownTo = user?.id;
    if (user && (await ensureLocalAccount(user))) await fullSync();
  });
}
