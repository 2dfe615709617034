import type { Attachment } from 'svelte/attachments';
import { usesKeyboard } from './focus';

/**
 * Sets `--keyboard` on an element to the height that a phone's keyboard covers. The field with the
 * focus stays visible.
 */
export const aboveKeyboard: Attachment<HTMLElement> = (element) => {
  const view = visualViewport;
  if (!view) return;
  function fit() {
    const covered = view!.scale > 1 ? 0 : innerHeight - view!.height - view!.offsetTop;
    const height = `${Math.max(0, Math.round(covered))}px`;
    if (height === element.style.getPropertyValue('--keyboard')) return;
    element.style.setProperty('--keyboard', height);
    element.querySelector('.input:focus')?.scrollIntoView({ block: 'nearest' });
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

/**
 * Takes what was typed as if the person had left the field, and closes a phone's keyboard. With a
 * real keyboard the person stays in the field, because nobody could say where else they are.
 */
export function endTyping(field: HTMLElement | undefined): void {
  const stays = usesKeyboard();
  field?.blur();
  if (stays) field?.focus({ preventScroll: true });
}
