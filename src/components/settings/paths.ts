import { navigateBack, navigateTo } from '@/app/navigation';

const withQuery = (path: string, query: string) =>
  query ? `${path}?q=${encodeURIComponent(query)}` : path;

const LIST = /^#\/settings\/?(\?|$)/i;
const isInSection = () => /^#\/settings\/./i.test(location.hash);

/**
 * Opens a section, which highlights the first row that contains the query. Another section takes the place of
 * the one before, so that back leads to the list, and from there out.
 */
export async function openSection(id: string, query: string): Promise<void> {
  const path = withQuery(`/settings/${id}`, query);
  if (isInSection()) location.replace(`#${path}`);
  else await navigateTo(path);
}

export async function openList(): Promise<void> {
  // Not every browser tells what is behind.
  const { navigation } = window as { navigation?: Navigation };
  const before = navigation?.entries()[(navigation.currentEntry?.index ?? 0) - 1];
  if (before?.url && LIST.test(new URL(before.url).hash)) await navigateBack();
  else location.replace('#/settings');
}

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
