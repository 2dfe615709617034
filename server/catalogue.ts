import type { Ingredient } from '@/domain/records';
import type { Context } from './context';
import type { Records, Stored } from './records';
import { direct, serverTime, type Clock } from './times';

/**
 * Returns the record if somebody has it already. One from the same source is updated, the same
 * product stays as it is.
 */
function present(records: Records, owner: number, body: Record<string, unknown>, clock: Clock) {
  const { source_app, source_external_id, barcode } = body;
  const find = (where: string, ...values: unknown[]) =>
    records.list(owner, where, ...values.map(String))[0];
  if (source_app && source_external_id) {
    const same = '$.source_external_id = ? AND $.source_app = ?';
    const sourced = find(same, source_external_id, source_app);
    if (sourced) return records.change(owner, sourced.id, direct(body), clock)!.row;
  }
  // Imported lists have zeros in place of a missing barcode.
  if (records.table !== 'foods' || !/[^ 0]/.test(String(barcode ?? ''))) return undefined;
  return find("ltrim($.barcode, ' 0') = ltrim(trim(?), '0')", barcode);
}

/**
 * Returns the ingredients without the ids of their foods, because those are in somebody else's
 * catalogue.
 */
export function unlinked({ items }: Record<string, unknown>) {
  if (!Array.isArray(items)) return {};
  const free = items.map(
    ({ id: _, server_id: __, food_server_id: ___, food_device: ____, ...item }: Ingredient) => item,
  );
  return { items: free };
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
 * Adds a food or a meal, unless somebody has it already. `isNew` says that this needn't be checked.
 */
export function addToCatalogue(
  context: Context,
  table: 'foods' | 'meals',
  owner: number,
  body: Record<string, unknown>,
  clock: Clock,
  { isNew = false, id }: { isNew?: boolean; id?: unknown } = {},
): Stored {
  const items = context.records[table];
  const known = items.known(owner, body.client_key);
  if (known) return known;
  const there = isNew ? undefined : present(items, owner, body, clock);
  if (there) items.remember(owner, body.client_key, there.id);
  const visibility = visibilityOfNew(context, owner, body, clock);
  return there ?? items.create(owner, direct(body), clock, { visibility, id });
}
