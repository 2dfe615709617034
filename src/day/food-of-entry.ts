import { ZvApi } from '@/data/api';
import { diaryFoodRef } from '@/domain/food-ref';
import type { RowId } from '@/domain/ids';
import type { DiaryItem, Food, Meal } from '@/domain/records';
import { isNative } from '@/platform/native';

type Linked = Partial<Pick<DiaryItem, 'id' | 'food_server_id' | 'food_device' | 'is_recipe'>>;

/** Returns the id of this installation. It marks entries whose food no server knows yet. */
export async function installId(): Promise<string | undefined> {
  if (!isNative) return undefined;
  try {
    const { dbInstallId } = await import('@/db/install');
    return await dbInstallId();
  } catch {
    return undefined;
  }
}

/** Returns the id of the food, meal or recipe that an entry was made from. */
export async function catalogueId(entry: Linked): Promise<RowId | null> {
  const ref = diaryFoodRef(entry, isNative);
  if (!ref) return null;
  if ('localId' in ref) {
    const elsewhere = entry.food_device && entry.food_device !== (await installId());
    return elsewhere ? null : ref.localId;
  }
  if (!isNative) return ref.serverId;
  const { dbFindLocalId } = await import('@/db/local-id');
  return dbFindLocalId(entry.is_recipe ? 'meals' : 'foods', ref.serverId);
}

/**
 * Returns the food or meal behind an entry, or null. The entry's amounts depend on its portion,
 * units and density.
 */
export async function foodOfEntry(entry: Linked): Promise<Food | Meal | null> {
  try {
    const id = await catalogueId(entry);
    if (id === null) return null;
    return await (entry.is_recipe ? ZvApi.getMeal(id) : ZvApi.getFood(id));
  } catch {
    return null;
  }
}
