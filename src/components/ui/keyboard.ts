import type { Attachment } from 'svelte/attachments';

/** Sets `--keyboard` on an element to the height that a phone's keyboard covers. */
export const aboveKeyboard: Attachment<HTMLElement> = (element) => {
  const view = visualViewport;
  if (!view) return;
  function fit() {
    const covered = view!.scale > 1 ? 0 : innerHeight - view!.height - view!.offsetTop;
    element.style.setProperty('--keyboard', `${Math.max(0, Math.round(covered))}px`);
  }
  // Only a field brings up the keyboard. To ask for its height makes the browser lay out the whole page.
  if (document.activeElement?.matches('input, textarea, select, [contenteditable]')) fit();
  view.addEventListener('resize', fit);
  view.addEventListener('scroll', fit);
  return () => {
    view.removeEventListener('resize', fit);
    view.removeEventListener('scroll', fit);
  };
};
