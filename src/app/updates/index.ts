import { derived, writable } from 'svelte/store';
import type { ReleaseInfo } from '@/domain/releases';

export const updateAvailable = writable<{ available: boolean; latest: ReleaseInfo | null }>({
  available: false,
  latest: null,
});

/** A newer page is installed in the browser and waits for a reload. */
export const pwaUpdateReady = writable(false);

/** True if nobody looks for newer versions and the person hasn't been told. */
export const checksAreOff = writable(false);

/** Whether the banner has anything to show. */
export const hasUpdateNews = derived(
  [updateAvailable, pwaUpdateReady, checksAreOff],
  ([release, isReady, isOff]) => release.available || isReady || isOff,
);
