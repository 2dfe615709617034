import { tick } from 'svelte';
import type { Attachment } from 'svelte/attachments';

/**
 * Puts the cursor into the number that the person changes most often, and selects it. Its field is
 * marked with `data-field="servings"` or "portion". Without such a field it is the first number of
 * the sheet.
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

/** Attach this to a sheet's form. It calls `focusQuantityInput` once the whole form is drawn. */
export const startAtQuantity =
  (field = ''): Attachment =>
  (form) =>
    void tick().then(() => focusQuantityInput(form, field));
