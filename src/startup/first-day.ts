import { get } from 'svelte/store';
import { route } from '@/app/navigation';
import { forgetAhead } from '@/app/server/request';
import {
  currentUser,
  keptUserMgmt,
  onAccountChange,
  storedUserId,
  whenLocalCopyIsCurrent,
} from '@/app/session';
import { askFirstQuestions as ask } from '@/data/api/ahead';
import { currentDate, openFirst } from '@/day';

const opensDiary = () => get(route).path === '/';

/** Asks the server who is signed in and what they ate today, while the page is still being prepared. */
export function askFirstQuestions(): void {
  // An answer is only valid for the session that asked for it.
  onAccountChange(forgetAhead);
  const isSignedOut = keptUserMgmt() && !storedUserId();
  ask(opensDiary() && !isSignedOut ? get(currentDate) : undefined);
}

/** Milliseconds. If the day takes longer, the diary shows without its food meanwhile. */
const BLINK = 300;

/** Drawn once, with its food, the first screen is there sooner than when it is drawn empty and again. */
export async function openFirstDay(): Promise<void> {
  const user = get(currentUser);
  if (!user || !opensDiary() || !(await whenLocalCopyIsCurrent(user.id, BLINK))) return;
  await Promise.race([openFirst(), new Promise((resolve) => setTimeout(resolve, BLINK))]);
}
