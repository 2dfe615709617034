import { navigateTo } from '@/app/navigation';
import type { Finder } from '@/components/food-search/finder.svelte';
import { FOODS, isOwn, RECIPES, type Found } from '@/components/food-search/tabs';
import { offStatus } from '@/data/sources/open-food-facts';
import { passToNextScreen } from '@/day';
import { importedRecipe, isFrom, renewed } from '@/domain/panvelo-import';
import type { Food, MealDraft } from '@/domain/records';
import { keepPlace } from './place';
import type { Slot } from './slot';

/**
 * Opens the editor for a record of the given list, or else of the one that is shown. If there is a
 * slot, the food is logged there as soon as it is saved. If the person has the record already, their
 * own copy is renewed.
 */
export function openEditor(
  finder: Finder,
  found: Found | null,
  slot: Slot | null,
  tab = finder.tab,
) {
  keepPlace(finder);
  const isNew = found && found.id === undefined;
  const copy = isNew && finder.library.own(tab).items.find((one) => isFrom(one, found));
  const record = copy
    ? renewed(copy as Food, tab === RECIPES ? importedRecipe(found as MealDraft) : found)
    : found;
  // The person's own records have their id in the address, so that they are found again after a reload.
  const address = record && isOwn(record) ? `/${record.id}` : '';
  // Without this, values that Open Food Facts doesn't have would be shown as 0.
  const isBlank = found && offStatus(found) !== 'ok';
  const prefill = record && { ...record, ...(isBlank && { nutrition: {} }) };
  if (tab === FOODS) {
    passToNextScreen({ foodPrefill: prefill, foodStore: tab.store, foodDiaryCtx: slot });
    void navigateTo(`/foods/edit${address}`);
  } else {
    passToNextScreen({ mealPrefill: prefill as MealDraft | null, mealIsRecipe: tab === RECIPES });
    void navigateTo(`/meal-editor${address}`);
  }
}

/** Opens the editor for a new record, with the name that was searched without a result. */
export const openEmptyEditor = (finder: Finder, name: string, slot: Slot | null) =>
  openEditor(
    finder,
    name ? { name, nutrition: {}, ...(finder.tab !== FOODS && { items: [] }) } : null,
    slot,
  );
