import { get } from 'svelte/store';
import { cacheAllImages } from '@/data/sources/image-cache';
import { translate } from '@/i18n';
import { changeState, syncState } from './state';
import { inTask, type Task } from './task';

/** A run between phone and server has more to say. */
const show = (done: number, total: number) => {
  if (total && !get(syncState).syncing)
    changeState({ phase: 'images', progress: translate('sync.progress.images', { done, total }) });
};

/** What is still on its way when the session ends holds up nobody. */
const untilItEnds = ({ signal }: Task) =>
  new Promise<void>((resolve) => signal.addEventListener('abort', () => resolve()));

let running: Promise<unknown> | undefined;

/** Fetches the pictures that are missing here, while everything else goes on. */
export function cachePictures(): void {
  running ??= inTask((task) =>
    Promise.race([cacheAllImages(show, task.current), untilItEnds(task)]),
  )
    .catch((error: Error) => console.warn('[sync] Image caching failed:', error.message))
    .finally(() => {
      running = undefined;
      if (get(syncState).phase === 'images') changeState({ phase: '', progress: '' });
    });
}
