import { writable } from 'svelte/store';

interface PageName {
  title: () => string;
  /** Whether something that is called so takes the focus, however late, and is read then. */
  isRead: boolean;
}

/** The titles of what is open. The last one lies over the others. */
export const pageNames = writable<readonly PageName[]>([]);

/** Names the page after what this component shows, as long as it is there. */
export function namePage(title: () => string, isRead = false): void {
  $effect(() => {
    const page = { title, isRead };
    pageNames.update((pages) => [...pages, page]);
    return () => pageNames.update((pages) => pages.filter((one) => one !== page));
  });
}
