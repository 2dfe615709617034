/*
 * Gathers the person's own records from the lists where the item's food can be, and lets
 * `pictureOfEntry` choose the picture from them.
 */
import type { Library } from '@/components/food-search/library.svelte';
import { FOODS, MEALS, RECIPES } from '@/components/food-search/tabs';
import { pictureOfEntry } from '@/domain/entry-picture';
import type { DiaryItem, Ingredient } from '@/domain/records';
import { isNative } from '@/platform/native';

/** Returns the current picture of an entry's or ingredient's food. */
export function pictureOfPart(item: DiaryItem | Ingredient, library: Library) {
  const isRecipe = 'is_recipe' in item && item.is_recipe;
  // For a recipe both lists are passed on, with recipes ahead of meals.
  const tabs = isRecipe ? [RECIPES, MEALS] : [FOODS];
  const records = tabs.flatMap((tab) => library.own(tab).items);
  return pictureOfEntry(item as DiaryItem, records, isNative);
}
