import type { Attachment } from 'svelte/attachments';

/**
 * Moves an element into the body, because the scrolling and transforms of its screen would cut it
 * off. Its `{#if}` or `{#each}` block must contain nothing else, because Svelte would remove that,
 * too.
 */
export const portalToBody: Attachment = (element) => {
  // Pulling down on this element must not refresh the screen below it.
  element.setAttribute('data-no-pull-sync', '');
  document.body.append(element);
  return () => element.remove();
};
