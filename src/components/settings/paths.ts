import { navigateTo } from '@/app/navigation';

const withQuery = (path: string, query: string) =>
  query ? `${path}?q=${encodeURIComponent(query)}` : path;

/** Opens a section, which highlights the first row that contains the query. */
export const openSection = (id: string, query: string) =>
  navigateTo(withQuery(`/settings/${id}`, query));

export const openList = () => navigateTo('/settings');

/**
 * The text that is being typed while the page changes from a section to the list, which has a search field of
 * its own.
 */
let typed: string | undefined;

export function typeInList(text: string): void {
  const isUnderWay = typed !== undefined;
  typed = text;
  if (!isUnderWay) void navigateTo(withQuery('/settings', text));
}

/** Returns that text once, for the new field to go on with. */
export function takeTyped(): string | undefined {
  const text = typed;
  typed = undefined;
  return text;
}

/** Keeps the query in the address, so that a reload or going back shows the same results. */
export const keepInAddress = (text: string) =>
  history.replaceState(history.state, '', `#${withQuery('/settings', text)}`);
