import { stated } from '@/domain/panvelo-import';
import type { Ingredient } from '@/domain/records';
import type { Context } from './context';
import type { Records, StoredRecord } from './records';
import { directChange, serverTime, type Clock } from './times';

/** Returns the record that was imported from the same source before. */
function importedBefore(
  records: Records,
  owner: number,
  { source_app, source_external_id }: Record<string, unknown>,
): StoredRecord | undefined {
  if (!source_app || !source_external_id) return undefined;
  const isSame = '$.source_external_id = ? AND $.source_app = ?';
  return records.list(owner, isSame, String(source_external_id), String(source_app))[0];
}

/** Returns the food with the same barcode. */
function sameProduct(
  records: Records,
  owner: number,
  { barcode }: Record<string, unknown>,
): StoredRecord | undefined {
  // Imported lists have zeros in place of a missing barcode.
  if (records.table !== 'foods' || !/[^ 0]/.test(String(barcode ?? ''))) return undefined;
  return records.list(owner, "ltrim($.barcode, ' 0') = ltrim(trim(?), '0')", String(barcode))[0];
}

/** The fields by which an ingredient refers to its food. */
const REFERENCES = ['id', 'server_id', 'food_server_id', 'food_device'];

/**
 * Returns the ingredients without the ids of their foods, because those are in somebody else's
 * catalogue.
 */
export function unlinked({ items }: Record<string, unknown>) {
  if (!Array.isArray(items)) return {};
  const unlink = (item: Ingredient) =>
    Object.fromEntries(Object.entries(item).filter(([field]) => !REFERENCES.includes(field)));
  return { items: items.map(unlink) };
}

/**
 * Returns who sees a new record. People can share all new records, but those that were made before
 * they chose this stay private.
 */
export function visibilityOfNew(
  { settings }: Context,
  owner: number,
  body: Record<string, unknown>,
  clock: Clock,
) {
  const sharesSince = settings.since(owner, 'defaultShareVisibility', 'group');
  return sharesSince <= serverTime(body.created_at, clock) ? 'group' : 'private';
}

/**
 * Adds a food or a meal, unless its person has it already: one from the same source is updated, the
 * same product stays as it is. `isNew` says that this needn't be checked.
 */
export function addToCatalogue(
  context: Context,
  table: 'foods' | 'meals',
  owner: number,
  body: Record<string, unknown>,
  clock: Clock,
  { isNew = false, id }: { isNew?: boolean; id?: unknown } = {},
): StoredRecord {
  const items = context.records[table];
  const known = items.known(owner, body.client_key);
  if (known) return known;
  if (!isNew) {
    const imported = importedBefore(items, owner, body);
    if (imported) {
      items.remember(owner, body.client_key, imported.id);
      // Whoever takes it again may not know of their own copy yet, and what they have written there must stay.
      return items.change(owner, imported.id, directChange(stated(body)), clock)!.row;
    }
    // The key isn't remembered for this one. If the answer is lost, the new food comes again with a
    // sync, and must not replace it.
    const there = sameProduct(items, owner, body);
    if (there) return there;
  }
  const visibility = visibilityOfNew(context, owner, body, clock);
  return items.create(owner, directChange(body), clock, { visibility, id });
}
