import type { Attachment } from 'svelte/attachments';

/**
 * Moves an element into the body, because scrolling and transforms of its screen would clip it. Its `{#if}`
 * or `{#each}` block must hold nothing else: Svelte would remove the neighbours along with it.
 */
export const portalToBody: Attachment = (element) => {
  // Pulling down on this element must not refresh the screen below it.
  element.setAttribute('data-no-pull-sync', '');
  document.body.append(element);
  return () => element.remove();
};
