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

/** The server thinks while the page still gets ready: who is here, and what they ate today. */
export function askFirstQuestions(): void {
  // An answer is for the session that asked.
  onAccountChange(forgetAhead);
  const isSignedOut = keptUserMgmt() && !storedUserId();
  ask(opensDiary() && !isSignedOut ? get(currentDate) : undefined);
}

/** In milliseconds: who waits longer for their food sees the diary without it meanwhile. */
const BLINK = 300;

/** Drawn once, with its food, the first screen is there sooner than when it is drawn empty and again. */
export async function openFirstDay(): Promise<void> {
  const user = get(currentUser);
  if (!user || !opensDiary() || !(await whenLocalCopyIsCurrent(user.id, BLINK))) return;
  await Promise.race([openFirst(), new Promise((resolve) => setTimeout(resolve, BLINK))]);
}
