import { get } from 'svelte/store';
import { isNative } from '@/app/runtime';
import { READING_SOURCES } from '@/domain/readings';
import { onResume } from '@/platform/lifecycle';
import { noteSync } from './last-sync';
import { endAction, links, readStatus, readStatuses } from './links';
import { WATCH_PROVIDERS } from './watch-providers';
import { bringHere } from './sync';

const PAUSE = 2000;

/**
 * Asks how many days the server has read from a provider in the background. Once all are there,
 * they are shown.
 */
async function followProgress(): Promise<void> {
  for (const source of READING_SOURCES) {
    if (document.hidden || !get(links)[source].status?.progress) continue;
    const { status } = await readStatus(source);
    if (!status || status.progress) continue;
    await bringHere().catch((error: Error) =>
      console.warn('[wellness] pull after sync failed:', error.message),
    );
    noteSync(WATCH_PROVIDERS[source].name);
  }
}

/**
 * Keeps the state of the links up to date while a screen shows them. Returns a function that stops
 * it.
 */
export function followLinks(): () => void {
  void readStatuses();
  function lookAgain() {
    for (const source of READING_SOURCES) endAction(source, 'connecting');
    void readStatuses();
  }
  const comeBack = ({ persisted }: PageTransitionEvent) => persisted && lookAgain();
  addEventListener('pageshow', comeBack);
  const resuming = isNative && onResume(lookAgain);
  let timer: ReturnType<typeof setTimeout> | undefined;
  const follow = async () => {
    await followProgress();
    if (timer) timer = setTimeout(follow, PAUSE);
  };
  timer = setTimeout(follow, PAUSE);
  return () => {
    clearTimeout(timer);
    timer = undefined;
    removeEventListener('pageshow', comeBack);
    if (resuming) void resuming.then((listener) => listener.remove());
  };
}
