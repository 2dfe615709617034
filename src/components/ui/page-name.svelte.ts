import { writable } from 'svelte/store';

/** The titles of what is open. The last one lies over the others. */
export const pageNames = writable<readonly (() => string)[]>([]);

/** Names the page after what this component shows, as long as it is there. */
export function namePage(title: () => string): void {
  $effect(() => {
    pageNames.update((names) => [...names, title]);
    return () => pageNames.update((names) => names.filter((name) => name !== title));
  });
}
