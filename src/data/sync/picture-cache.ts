import { get } from 'svelte/store';
import { cacheAllImages } from '@/data/sources/image-cache';
import { HOUR, SECOND } from '@/domain/lengths-of-time';
import { translate } from '@/i18n';
import { changeSyncState, syncState } from './state';
import { inTask, type Task } from './task';

/** The progress of a sync is shown instead, if one is running. */
const show = (done: number, total: number) => {
  if (total && !get(syncState).syncing)
    changeSyncState({
      phase: 'images',
      progress: translate('sync.progress.images', { done, total }),
    });
};

/** Resolves when the session ends, so that nobody waits for a picture that is still loading. */
const untilItEnds = ({ signal }: Task) =>
  new Promise<void>((resolve) => signal.addEventListener('abort', () => resolve()));

let running: Promise<unknown> | undefined;
let again: ReturnType<typeof setTimeout> | undefined;

/**
 * Loads missing pictures in the background. A picture may come later than its record, so those that aren't
 * there yet are looked for again, with growing pauses, for about an hour.
 */
export function cachePictures(pause = 5 * SECOND): void {
  clearTimeout(again);
  running ??= inTask(async (task) => {
    const count = await Promise.race([cacheAllImages(show, task.current), untilItEnds(task)]);
    if (count?.failed && pause < HOUR) again = setTimeout(cachePictures, pause, 2 * pause);
  })
    .catch((error: Error) => console.warn('[sync] Image caching failed:', error.message))
    .finally(() => {
      running = undefined;
      if (get(syncState).phase === 'images') changeSyncState({ phase: '', progress: '' });
    });
}
