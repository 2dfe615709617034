import type { Attachment } from 'svelte/attachments';

let texts = 0;
const idOf = (element: Element) => (element.id ||= `text-${++texts}`);

/** Makes a text the description of a control, after what describes it already. Returns how to end this. */
export function describe(control: Element, text: Element): () => void {
  const before = control.getAttribute('aria-describedby');
  control.setAttribute('aria-describedby', `${before ?? ''} ${idOf(text)}`.trim());
  return () => {
    if (before) control.setAttribute('aria-describedby', before);
    else control.removeAttribute('aria-describedby');
  };
}

/**
 * For an explanation in a label, after its title. It then describes the control, whose name is only
 * the title. Otherwise people who listen would hear all of it as the name of each switch.
 */
export const explains: Attachment<HTMLElement> = (explanation) => {
  const control = explanation.closest('label')?.control;
  const title = explanation.previousElementSibling;
  if (!control || !title || control.hasAttribute('aria-label')) return;
  const end = describe(control, explanation);
  control.setAttribute('aria-labelledby', idOf(title));
  return () => {
    end();
    control.removeAttribute('aria-labelledby');
  };
};
