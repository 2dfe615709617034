import type { Attachment } from 'svelte/attachments';
import { on } from 'svelte/events';

/** The visible fields that take text. */
const fieldsOf = (form: Element) =>
  [...form.querySelectorAll<HTMLInputElement>('input:not([role="combobox"], :disabled)')].filter(
    (field) => field.checkVisibility(),
  );

/**
 * The "next" of a phone's keyboard leads from field to field, and from the last to the button that saves.
 * With a mouse beside it, Enter saves.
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

/** Puts the cursor where the first value is missing. */
export const startTyping: Attachment = (form) =>
  fieldsOf(form)
    .find(({ value }) => !value.trim())
    ?.focus({ preventScroll: true });

/** The field that is typed in stays clear of what floats over the form, when a keyboard opens too. */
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
