import type { Attachment } from 'svelte/attachments';

/**
 * Lifts an element out of its screen, whose own scrolling and transforms would hold it.
 * Its `{#if}` or `{#each}` block holds nothing else: leaving, it would take its neighbours along.
 */
export const portalToBody: Attachment = (element) => {
  // A finger that pulls here means what it touches, not the screen below.
  element.setAttribute('data-no-pull-sync', '');
  document.body.append(element);
  return () => element.remove();
};
