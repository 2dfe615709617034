import { readOwner, type AccountOwnerTag } from '@/app/session';
import { dbInstallId, setMeta, type RowIds } from '@/db';
import type { Item } from '@/domain/food-ref';

/** Where an export was made. */
export interface Origin {
  /** The account whose ids are in `server_id`. */
  account?: AccountOwnerTag | null;
  /** The ids by which the phone called itself in `food_device`. */
  devices?: string[];
}

const isSame = (one: AccountOwnerTag, other: AccountOwnerTag) =>
  String(one.u) === String(other.u) && (one.i && other.i ? one.i === other.i : one.s === other.s);

/**
 * Whether the server ids in a backup mean the same here. If the phone belongs to nobody yet, it
 * takes over the backup's account, so that it recognises its records when it connects to that
 * server again.
 */
export async function keepsServerNumbers({ account }: Origin): Promise<boolean> {
  if (!account?.u) return false;
  const owner = await readOwner();
  if (owner?.u) return isSame(owner, account);
  await setMeta('account', JSON.stringify({ ...account, local: true }));
  return true;
}

/** Returns a function that makes entries and ingredients of a backup refer to the foods on this phone. */
export async function linkerFor({ devices }: Origin, keepsNumbers: boolean) {
  const food_device = await dbInstallId();
  return (item: Item, here?: RowIds): Item => {
    const isReference = typeof item.id === 'number' || typeof item.food_server_id === 'number';
    const isElsewhere = item.food_device && devices && !devices.includes(item.food_device);
    if (!isReference || isElsewhere) return item;
    const { id: _id, food_device: _device, ...rest } = item;
    // If the food isn't in the backup either, its old id may belong to another food here.
    const server_id = here ? here.server_id : keepsNumbers ? (item.food_server_id ?? null) : null;
    return {
      ...rest,
      ...(here && { id: here.id }),
      ...(here && !server_id && { food_device }),
      ...('server_id' in rest && { server_id }),
      food_server_id: server_id,
    } as Item;
  };
}
