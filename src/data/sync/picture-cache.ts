import { get } from 'svelte/store';
import { cacheAllImages } from '@/data/sources/image-cache';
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

/** Loads missing pictures in the background. */
export function cachePictures(): void {
  running ??= inTask((task) =>
    Promise.race([cacheAllImages(show, task.current), untilItEnds(task)]),
  )
    .catch((error: Error) => console.warn('[sync] Image caching failed:', error.message))
    .finally(() => {
      running = undefined;
      if (get(syncState).phase === 'images') changeSyncState({ phase: '', progress: '' });
    });
}
