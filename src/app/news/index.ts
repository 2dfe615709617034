import { on } from 'svelte/events';
import type { DateKey } from '@/domain/records';

/** What was changed on other devices and has arrived here. */
export interface News {
  /** The days of the diary that came. Without this list any day may have changed. */
  days?: readonly DateKey[];
  /** Whether something else came, too: foods, fasts, or what a watch has measured. */
  more?: boolean;
}

/**
 * The first event means that a phone has synced with its server, the second that a browser's outbox
 * is empty. Other programs in the page may listen to them and raise them. An event without details
 * means that everything may have changed.
 */
const SYNCED = 'zv:sync-complete';
const SENT = 'zv:offline-synced';

export const tellNews = (event: typeof SYNCED | typeof SENT, detail?: News) =>
  window.dispatchEvent(new CustomEvent(event, { detail }));

/**
 * Calls `refresh` when something newer has come from elsewhere, but not after a sync that brought
 * nothing. Returns a function that stops it.
 */
export function onNews(refresh: (news: News) => unknown): () => void {
  const hear = (event: Event) => {
    const news = (event as CustomEvent<News | null>).detail ?? {};
    if (news.more || news.days?.length !== 0) refresh(news);
  };
  const stops = [SYNCED, SENT].map((event) => on(window, event, hear));
  return () => stops.forEach((stop) => stop());
}

/**
 * Calls `work` after each sync of a phone, even one that brought nothing. Returns a function that
 * stops it.
 */
export const afterSync = (work: () => unknown): (() => void) => on(window, SYNCED, work);
