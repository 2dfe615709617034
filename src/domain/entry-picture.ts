import { diaryFoodRef } from './food-ref';
import type { DiaryItem, FoodDraft } from './records';

type Pictured = Pick<FoodDraft, 'id' | 'server_id' | 'name' | 'brand' | 'imgUrl'>;

const plain = (brand: string | null | undefined) => (brand ?? '').trim().toLowerCase();

/**
 * Returns the current picture of an entry's food, or else that of a food with the same name, or
 * else the entry's own.
 */
export function pictureOfEntry(
  item: DiaryItem,
  records: readonly Pictured[],
  native: boolean,
): string | null | undefined {
  const ref = diaryFoodRef(item, native);
  const isOrigin = ({ id, server_id, name }: Pictured) => {
    if (!ref) return false;
    if ('serverId' in ref) return (server_id === undefined ? id : server_id) === ref.serverId;
    return id === ref.localId && (!ref.unsent || (!server_id && name === item.name));
  };
  const origin = records.find(isOrigin);
  if (origin?.imgUrl) return origin.imgUrl;

  const name = item.name.trim();
  const brand = plain(item.brand);
  const namesakes = records.filter((one) => name && one.imgUrl && one.name === name);
  const namesake =
    namesakes.find((one) => plain(one.brand) === brand) ?? (brand ? undefined : namesakes[0]);
  return namesake?.imgUrl ?? item.imgUrl;
}
