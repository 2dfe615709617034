import type { Source } from './records';

/** A food or a meal that is not in the catalogue yet, from whichever source. */
export interface Picked extends Source {
  name?: string | null;
  brand?: string | null;
  barcode?: string | null;
  _mealieSlug?: string | null;
}

/** What tells one such item from another; null when nothing does. */
export function pickIdentity(item: Picked | null | undefined): string | null {
  if (typeof item !== 'object' || !item) return null;
  const { source_app, source_external_id, _mealieSlug, barcode } = item;
  if (source_app && source_external_id) return `${source_app}:${source_external_id}`;
  if (_mealieSlug) return `mealie:${_mealieSlug}`;
  const [name, brand] = [item.name, item.brand].map((text) => (text ?? '').trim().toLowerCase());
  if (!name) return null;
  return barcode ? `barcode:${barcode}` : `name:${name}|${brand}`;
}
