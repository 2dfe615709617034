import { ZvApi } from '@/data/api';
import { diaryFoodRef } from '@/domain/food-ref';
import type { RowId } from '@/domain/ids';
import type { DiaryItem, Food, Meal } from '@/domain/records';
import { isNative } from '@/platform/native';

type Linked = Partial<Pick<DiaryItem, 'id' | 'food_server_id' | 'food_device' | 'is_recipe'>>;

/** This installation's name in entries whose food no server knows yet. */
export async function installId(): Promise<string | undefined> {
  if (!isNative) return undefined;
  try {
    const { dbInstallId } = await import('@/db/install');
    return await dbInstallId();
  } catch {
    return undefined;
  }
}

/** The row of this backend's catalogue that an entry came from: a recipe's among the meals. */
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

/** The record behind an entry, whose portion, own units and density its amounts follow; else null. */
export async function foodOfEntry(entry: Linked): Promise<Food | Meal | null> {
  try {
    const id = await catalogueId(entry);
    if (id === null) return null;
    return await (entry.is_recipe ? ZvApi.getMeal(id) : ZvApi.getFood(id));
  } catch {
    return null;
  }
}
