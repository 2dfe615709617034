import { readOwner, type AccountOwnerTag } from '@/app/session';
import { dbInstallId, setMeta, type Here } from '@/db';
import type { Item } from '@/domain/food-ref';

/** Where an export was made. */
export interface Origin {
  /** Whose numbers the `server_id`s are. */
  account?: AccountOwnerTag | null;
  /** What the phone called itself in `food_device`. */
  devices?: string[];
}

const isSame = (one: AccountOwnerTag, other: AccountOwnerTag) =>
  String(one.u) === String(other.u) && (one.i && other.i ? one.i === other.i : one.s === other.s);

/**
 * Whether the numbers that a server gave to the records of a backup mean the same here. A phone that was
 * nobody's yet takes over whose it is: back at that server it finds its own records.
 */
export async function keepsServerNumbers({ account }: Origin): Promise<boolean> {
  if (!account?.u) return false;
  const owner = await readOwner();
  if (owner?.u) return isSame(owner, account);
  await setMeta('account', JSON.stringify({ ...account, local: true }));
  return true;
}

/** How entries and ingredients of a backup refer to the foods that are here. */
export async function linkerFor({ devices }: Origin, keepsNumbers: boolean) {
  const food_device = await dbInstallId();
  return (item: Item, here?: Here): Item => {
    const isReference = typeof item.id === 'number' || typeof item.food_server_id === 'number';
    const isElsewhere = item.food_device && devices && !devices.includes(item.food_device);
    if (!isReference || isElsewhere) return item;
    const { id: _id, food_device: _device, ...rest } = item;
    // A food that isn't in the backup either: its number may be that of another one here.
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
