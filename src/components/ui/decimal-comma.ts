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

    /** Returns whether the field shows something else than the inserted text. */
    function insert(
      before: string,
      text: string,
      after: string,
      isNext: boolean,
      inputType: string,
    ) {
      typed = (isNext ? typed : before) + text + after;
      // Three decimals that were filled in before somebody typed aren't thousands.
      const isFilledIn = !isNext && read(before + after) !== before + after;
      shown = isFilledIn ? TYPED.decimal(typed) : read(typed);
      if (shown === before + text + after) return false;

      field.value = shown;
      const caret = shown.length - after.length;
      field.setSelectionRange(caret, caret);
      field.dispatchEvent(new InputEvent('input', { bubbles: true, inputType }));
      field.setSelectionRange(caret, caret);
      return true;
    }
    function onInsert(event: InputEvent) {
      const text = event.data ?? event.dataTransfer?.getData('text/plain');
      if (!text || !/^insert(Text|FromPaste)$/.test(event.inputType)) return;
      const { value, selectionStart: start, selectionEnd: end } = field;
      // This is a field of the type "number". It reads commas itself, and a single point would empty it.
      if (start === null || end === null) return;
      const isNext = value === shown && start === value.length;
      const [before, after] = [value.slice(0, start), value.slice(end)];
      if (insert(before, text, after, isNext, event.inputType)) event.preventDefault();
    }
    /** Dictation and some keyboards compose a number, which can't be changed before it is complete. */
    function onComposed({ data }: CompositionEvent) {
      const { value, selectionStart: end } = field;
      if (!data || end === null) return;
      const [before, after] = [value.slice(0, Math.max(0, end - data.length)), value.slice(end)];
      insert(before, data, after, before === shown && !after, 'insertCompositionText');
    }
    const forget = () => (typed = shown = '');
    field.addEventListener('beforeinput', onInsert);
    field.addEventListener('compositionend', onComposed);
    field.addEventListener('focus', forget);
    return () => {
      field.removeEventListener('beforeinput', onInsert);
      field.removeEventListener('compositionend', onComposed);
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
