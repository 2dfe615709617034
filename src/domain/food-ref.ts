import type { DiaryItem } from './records';
import { localId, serverId, type LocalId, type ServerId } from './ids';

export type FoodRef =
  | { serverId: ServerId }
  /** `unsent`: no server knew the food when it was logged. */
  | { localId: LocalId; unsent: boolean };

/** The food of the catalogue that a logged item came from. */
export function diaryFoodRef(
  item: Partial<Pick<DiaryItem, 'id' | 'food_server_id'>> | null | undefined,
  native = false,
): FoodRef | null {
  if (typeof item !== 'object' || !item) return null;
  if (typeof item.food_server_id === 'number') return { serverId: item.food_server_id };
  if (typeof item.id !== 'number') return null;
  const unsent = item.food_server_id === null;
  if (native) return { localId: localId(item.id), unsent };
  return unsent ? null : { serverId: serverId(item.id) };
}
