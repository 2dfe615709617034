import { navigateBack, navigateTo } from '@/app/navigation';

const withQuery = (path: string, query: string) =>
  query ? `${path}?q=${encodeURIComponent(query)}` : path;

const LIST = /^#\/settings\/?(\?|$)/i;
const isInSection = () => /^#\/settings\/./i.test(location.hash);

/**
 * Opens a section and highlights the first row that contains the query. It replaces another open
 * section in the history, so that the back button always leads to the list.
 */
export async function openSection(id: string, query: string): Promise<void> {
  const path = withQuery(`/settings/${id}`, query);
  if (isInSection()) location.replace(`#${path}`);
  else await navigateTo(path);
}

export async function openList(): Promise<void> {
  // Not every browser tells what the previous entry of the history is.
  const { navigation } = window as { navigation?: Navigation };
  const before = navigation?.entries()[(navigation.currentEntry?.index ?? 0) - 1];
  if (before?.url && LIST.test(new URL(before.url).hash)) await navigateBack();
  else location.replace('#/settings');
}

/**
 * The text that is being typed in the field of a section while the list opens, which has a field of
 * its own.
 */
let typed: string | undefined;

export function typeInList(text: string): void {
  const isUnderWay = typed !== undefined;
  typed = text;
  if (!isUnderWay) void navigateTo(withQuery('/settings', text));
}

/** Returns this text to the field of the list, and only once. */
export function takeTyped(): string | undefined {
  const text = typed;
  typed = undefined;
  return text;
}

/** Writes the query into the address, so that a reload or the back button shows the same results. */
export const keepInAddress = (text: string) =>
  history.replaceState(history.state, '', `#${withQuery('/settings', text)}`);
