import { navigateTo } from '@/app/navigation';

const withQuery = (path: string, query: string) =>
  query ? `${path}?q=${encodeURIComponent(query)}` : path;

/** The section shows where it speaks of the query. */
export const openSection = (id: string, query: string) =>
  navigateTo(withQuery(`/settings/${id}`, query));

export const openList = () => navigateTo('/settings');

/** What is typed in an open section while the list, which has a field of its own, takes its place. */
let typed: string | undefined;

export function typeInList(text: string): void {
  const isUnderWay = typed !== undefined;
  typed = text;
  if (!isUnderWay) void navigateTo(withQuery('/settings', text));
}

/** To be asked once by each new field. */
export function takeTyped(): string | undefined {
  const text = typed;
  typed = undefined;
  return text;
}

/** So that a reload or the way back shows what was found. */
export const keepInAddress = (text: string) =>
  history.replaceState(history.state, '', `#${withQuery('/settings', text)}`);
