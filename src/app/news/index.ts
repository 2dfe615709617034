import { on } from 'svelte/events';
import type { DateKey } from '@/domain/records';

/** What was written elsewhere and has arrived here. */
export interface News {
  /** The days of the diary that came. Without this list any of them may have changed. */
  days?: readonly DateKey[];
  /** Something else came, too: foods, fasts, what a watch has measured. */
  more?: boolean;
}

/**
 * A phone is in step with its server again; the outbox of a browser is empty. Other programs in the page
 * may listen to these events, and raise them: one that says nothing means that all may have changed.
 */
const SYNCED = 'zv:sync-complete';
const SENT = 'zv:offline-synced';

export const tellNews = (event: typeof SYNCED | typeof SENT, detail?: News) =>
  window.dispatchEvent(new CustomEvent(event, { detail }));

/**
 * Calls `refresh` when something newer has come from elsewhere, but not after a sync that brought
 * nothing. Returns how to stop.
 */
export function onNews(refresh: (news: News) => unknown): () => void {
  const hear = (event: Event) => {
    const news = (event as CustomEvent<News | null>).detail ?? {};
    if (news.more || news.days?.length !== 0) refresh(news);
  };
  const stops = [SYNCED, SENT].map((event) => on(window, event, hear));
  return () => stops.forEach((stop) => stop());
}

/** For what is due after each sync of a phone, even one that brought nothing. Returns how to stop. */
export const afterSync = (work: () => unknown): (() => void) => on(window, SYNCED, work);
