import { navigateTo } from '@/app/navigation';
import type { Finder } from '@/components/food-search/finder.svelte';
import { FOODS, isOwn, RECIPES, type Found } from '@/components/food-search/tabs';
import { offStatus } from '@/data/sources/open-food-facts';
import { handOver } from '@/day';
import type { MealDraft } from '@/domain/records';
import { keepPlace } from './place';
import type { Slot } from './slot';

/** Opens the editor of a list, else of the one that is shown. In it a new food is for the meal that waits. */
export function edit(finder: Finder, record: Found | null, slot: Slot | null, tab = finder.tab) {
  keepPlace(finder);
  // By its address an own record is found again after a reload.
  const address = record && isOwn(record) ? `/${record.id}` : '';
  // Fields that nobody has filled in are no zeros.
  const isBlank = record && offStatus(record) !== 'ok';
  const prefill = record && { ...record, ...(isBlank && { nutrition: {} }) };
  if (tab === FOODS) {
    handOver({ foodPrefill: prefill, foodStore: tab.store, foodDiaryCtx: slot });
    void navigateTo(`/foods/edit${address}`);
  } else {
    handOver({ mealPrefill: prefill as MealDraft | null, mealIsRecipe: tab === RECIPES });
    void navigateTo(`/meal-editor${address}`);
  }
}

/** A new one, named as it was searched in vain. */
export const create = (finder: Finder, name: string, slot: Slot | null) =>
  edit(
    finder,
    name ? { name, nutrition: {}, ...(finder.tab !== FOODS && { items: [] }) } : null,
    slot,
  );
