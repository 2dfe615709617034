import { tick } from 'svelte';
import { readable } from 'svelte/store';

export interface Route {
  path: string;
  query: URLSearchParams;
}

function parseRoute(hash: string): Route {
  const [path, query] = hash.replace(/^#/, '').split(/\?(.*)/s);
  return { path: path || '/', query: new URLSearchParams(query) };
}

/** Where the person is: the part of the address after "#". */
export const route = readable<Route>(parseRoute(globalThis.location?.hash ?? ''), (set) => {
  const follow = () => set(parseRoute(location.hash));
  follow();
  addEventListener('hashchange', follow);
  return () => removeEventListener('hashchange', follow);
});

export async function navigateTo(path: string): Promise<void> {
  if (!/^#?\//.test(path)) throw new Error(`Not a route: "${path}"`);
  await tick();
  location.hash = path.replace(/^#/, '');
}

/** Goes back by this many screens. */
export async function goBack(steps: number): Promise<void> {
  await tick();
  // A screen that was opened by its address has nothing behind it. Browsers without `navigation` tell only how
  // many pages the tab has shown.
  const behind = window.navigation?.currentEntry?.index ?? history.length - 1;
  if (behind < steps) location.replace('#/');
  else history.go(-steps);
}
export const navigateBack = () => goBack(1);
