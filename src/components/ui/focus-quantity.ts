import { tick } from 'svelte';
import type { Attachment } from 'svelte/attachments';

/**
 * Puts the cursor into the amount that the person changes most, marked `data-field="servings"` or
 * "portion", else into the first number of a sheet, ready to be typed over.
 */
export function focusQuantityInput(
  container: Element | null | undefined,
  field: string,
): HTMLInputElement | null {
  const wanted = field === 'portion' ? 'portion' : 'servings';
  const input =
    container?.querySelector<HTMLInputElement>(`input[data-field="${wanted}"]`) ??
    container?.querySelector<HTMLInputElement>(
      'input:is([inputmode=numeric], [inputmode=decimal])',
    );
  input?.focus();
  input?.select();
  return input ?? null;
}

/** On a sheet's form: the same once all of it is drawn. */
export const startAtQuantity =
  (field = ''): Attachment =>
  (form) =>
    void tick().then(() => focusQuantityInput(form, field));
