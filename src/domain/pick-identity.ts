import type { Source } from './records';

/** A food or a meal from any source that isn't in the catalogue yet. */
export interface Picked extends Source {
  name?: string | null;
  brand?: string | null;
  barcode?: string | null;
  _mealieSlug?: string | null;
}

/** Returns what identifies such an item, or null. */
export function pickIdentity(item: Picked | null | undefined): string | null {
  if (typeof item !== 'object' || !item) return null;
  const { source_app, source_external_id, _mealieSlug, barcode } = item;
  if (source_app && source_external_id) return `${source_app}:${source_external_id}`;
  if (_mealieSlug) return `mealie:${_mealieSlug}`;
  const [name, brand] = [item.name, item.brand].map((text) => (text ?? '').trim().toLowerCase());
  if (!name) return null;
  return barcode ? `barcode:${barcode}` : `name:${name}|${brand}`;
}
