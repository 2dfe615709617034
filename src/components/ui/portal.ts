import type { Attachment } from 'svelte/attachments';

/** Lifts an element out of its screen, whose own scrolling and transforms would hold it. */
export const portalToBody: Attachment = (element) => {
  document.body.append(element);
  return () => element.remove();
};
