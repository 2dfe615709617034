import type { Attachment } from 'svelte/attachments';
import { TYPED, type NumberKind } from '@/domain/typed-number';

const numberInput =
  (kind: NumberKind): Attachment<HTMLInputElement> =>
  (field) => {
    const read = TYPED[kind];
    /**
     * The typed text for which the field shows `shown`. For example, "1.234" is shown as 1234, but
     * with one more digit it becomes 1.2345 again.
     */
    let typed = '';
    let shown = '';

    function onInsert(event: InputEvent) {
      const text = event.data ?? event.dataTransfer?.getData('text/plain');
      if (!text || !/^insert(Text|FromPaste)$/.test(event.inputType)) return;
      const { value, selectionStart: start, selectionEnd: end } = field;
      // This is a field of the type "number". It reads commas itself, and a single point would empty it.
      if (start === null || end === null) return;
      const [before, after] = [value.slice(0, start), value.slice(end)];
      const isNext = value === shown && start === value.length;
      typed = (isNext ? typed : before) + text + after;
      // Three decimals that were filled in before somebody typed aren't thousands.
      const isFilledIn = !isNext && read(before + after) !== before + after;
      shown = isFilledIn ? TYPED.decimal(typed) : read(typed);
      if (shown === before + text + after) return;

      event.preventDefault();
      field.value = shown;
      const caret = shown.length - after.length;
      field.setSelectionRange(caret, caret);
      field.dispatchEvent(new InputEvent('input', { bubbles: true, inputType: event.inputType }));
      field.setSelectionRange(caret, caret);
    }
    const forget = () => (typed = shown = '');
    field.addEventListener('beforeinput', onInsert);
    field.addEventListener('focus', forget);
    return () => {
      field.removeEventListener('beforeinput', onInsert);
      field.removeEventListener('focus', forget);
    };
  };

/** Attach this to a text field for numbers. A comma that is typed or pasted becomes a point. */
export const decimalCommaInput = numberInput('decimal');

/** One attachment for each kind of number. With `thousands`, "2,000" becomes 2000. */
export const numberInputs: Record<NumberKind, Attachment<HTMLInputElement>> = {
  decimal: decimalCommaInput,
  thousands: numberInput('thousands'),
};
