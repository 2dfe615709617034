import type { Hit } from '@/components/food-search/finder.svelte';
import { translate } from '@/i18n';
import { askToDelete, deleteItem } from '../own-records';
import type { FoodsTaps } from '../taps.svelte';

/** Asks whether to delete the food whose details are shown, and does so. */
export async function deleteShown({ finder, sheets }: FoodsTaps, { item }: Hit) {
  const agreed = await askToDelete(
    translate('foods.detail.delete_confirm_title'),
    translate('foods.detail.delete_confirm_body', { name: item.name }),
  );
  if (!agreed) return;
  if (await deleteItem(finder, item, translate('foods.detail.deleted'))) sheets.close();
}
