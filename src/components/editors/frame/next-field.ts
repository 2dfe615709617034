import type { Attachment } from 'svelte/attachments';
import { on } from 'svelte/events';

/** Returns the visible text fields. */
const fieldsOf = (form: Element) =>
  [...form.querySelectorAll<HTMLInputElement>('input:not([role="combobox"], :disabled)')].filter(
    // Safari 16 and 17.3 can't check it.
    (field) => field.checkVisibility?.() ?? !!field.offsetParent,
  );

/**
 * The "next" key of a phone's keyboard leads to the next field, and from the last one to the button
 * that saves. If there is a mouse, Enter saves.
 */
export const walkFields: Attachment<HTMLFormElement> = (form) =>
  on(form, 'keydown', (event) => {
    if (event.key !== 'Enter' || event.defaultPrevented || event.isComposing) return;
    if (matchMedia('(pointer: fine)').matches) return;
    const fields = fieldsOf(form);
    const place = fields.indexOf(event.target as HTMLInputElement);
    if (place < 0) return;
    event.preventDefault();
    const next = fields[place + 1];
    next?.select();
    (next ?? form.querySelector<HTMLElement>('[type="submit"]'))?.focus();
  });

/** Puts the cursor into the first empty field. */
export const startTyping: Attachment = (form) =>
  fieldsOf(form)
    .find(({ value }) => !value.trim())
    ?.focus({ preventScroll: true });

/** Keeps the active field visible between the bars over the form, even when a keyboard opens. */
export const keepInSight: Attachment<HTMLElement> = (form) => {
  const show = () =>
    requestAnimationFrame(() =>
      form.querySelector('.input:focus')?.scrollIntoView({ block: 'nearest' }),
    );
  form.addEventListener('focusin', show);
  visualViewport?.addEventListener('resize', show);
  return () => {
    form.removeEventListener('focusin', show);
    visualViewport?.removeEventListener('resize', show);
  };
};
