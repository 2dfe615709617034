import type { Attachment } from 'svelte/attachments';

/** Sets `--keyboard` on an element to the height that a phone's keyboard covers. */
export const aboveKeyboard: Attachment<HTMLElement> = (element) => {
  const view = visualViewport;
  if (!view) return;
  function fit() {
    const covered = view!.scale > 1 ? 0 : innerHeight - view!.height - view!.offsetTop;
    element.style.setProperty('--keyboard', `${Math.max(0, Math.round(covered))}px`);
  }
  fit();
  view.addEventListener('resize', fit);
  view.addEventListener('scroll', fit);
  return () => {
    view.removeEventListener('resize', fit);
    view.removeEventListener('scroll', fit);
  };
};
