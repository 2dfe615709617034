import { get } from 'svelte/store';
import { route } from '@/app/navigation';
import { forgetAhead } from '@/app/server/request';
import {
  currentUser,
  storedUserMgmt,
  onAccountChange,
  storedUserId,
  whenLocalCopyIsCurrent,
} from '@/app/session';
import { askFirstQuestions as ask } from '@/data/api/ahead';
import { showPhotos } from '@/data/offline';
import { currentDate, currentEntry, readFirstDay } from '@/day';
import { SECOND } from '@/domain/lengths-of-time';
import { isNewBrowser } from '@/platform/new-browser';
import { noLongerThan } from '@/platform/pause';
import { isClockNews } from '@/platform/server-clock';
import { when } from '@/platform/when';

const opensDiary = () => get(route).path === '/';

/** Asks the server who is signed in and what they ate today, while the page is still being prepared. */
export function askFirstQuestions(): void {
  // An answer is only valid for the session that asked for it, and another tab may change that.
  onAccountChange(forgetAhead);
  addEventListener('storage', (event) => isClockNews(event) || forgetAhead());
  const isSignedOut = storedUserMgmt() && !storedUserId();
  ask(opensDiary() && !isSignedOut ? get(currentDate) : undefined);
}

/**
 * Shows photos that the server may not have yet, with the first screen. A browser's storage may hang, so
 * this takes no longer than a moment.
 */
export const showFirstPhotos = () => isNewBrowser() || noLongerThan(SECOND, showPhotos());

/** In milliseconds. If the first day takes longer, the diary opens without its food. */
const BLINK = 300;

/**
 * Waits a moment for the first day. Drawing the screen once with its food is faster than drawing it
 * empty and then again.
 */
export async function openFirstDay(): Promise<void> {
  const user = get(currentUser);
  if (!user || !opensDiary() || !(await whenLocalCopyIsCurrent(user.id, BLINK))) return;
  // If the server is silent, the browser's copy is shown long before there is an answer.
  await Promise.race([readFirstDay(), when(currentEntry, Boolean, BLINK)]);
}
