import type { Attachment } from 'svelte/attachments';

/** On a text field for numbers: a comma, typed or pasted, becomes a point. */
export const decimalCommaInput: Attachment<HTMLInputElement> = (field) => {
  function onInsert(event: InputEvent) {
    const text = event.data ?? event.dataTransfer?.getData('text/plain');
    if (!text?.includes(',') || !/^insert(Text|FromPaste)$/.test(event.inputType)) return;
    const { selectionStart: start, selectionEnd: end } = field;
    // A field of the type "number": it reads commas by itself, and a lone point would empty it.
    if (start === null || end === null) return;
    event.preventDefault();
    field.setRangeText(text.replaceAll(',', '.'), start, end, 'end');
    const caret = field.selectionStart;
    field.dispatchEvent(new InputEvent('input', { bubbles: true, inputType: event.inputType }));
    field.setSelectionRange(caret, caret);
  }
  field.addEventListener('beforeinput', onInsert);
  return () => field.removeEventListener('beforeinput', onInsert);
};
