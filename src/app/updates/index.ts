import { writable } from 'svelte/store';

/** A release of the client. */
export interface ReleaseInfo {
  version: string;
  name: string;
  /** Markdown. */
  notes: string;
  notesUrl: string;
  publishedAt: string;
  /** The Android package; a browser has none. */
  apkAsset: { name: string; url: string; size: number } | null;
}

export const updateAvailable = writable<{ available: boolean; latest: ReleaseInfo | null }>({
  available: false,
  latest: null,
});

/** A newer page is installed in the browser and waits for a reload. */
export const pwaUpdateReady = writable(false);
