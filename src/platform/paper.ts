import { flushSync } from 'svelte';
import { readable } from 'svelte/store';

/**
 * Whether the page is just being printed. What depends on it is drawn at once, because the browser
 * counts the pages right after it has told.
 */
export const isPrinted = readable(false, (set) => {
  function tell({ type }: Event) {
    set(type === 'beforeprint');
    flushSync();
  }
  const events = ['beforeprint', 'afterprint'];
  for (const event of events) addEventListener(event, tell);
  return () => events.forEach((event) => removeEventListener(event, tell));
});
