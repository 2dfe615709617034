/*
 * Lists the actions for a line of the list, where `fits` decides from the item and the screen's
 * state whether an action applies and `run` carries it out. Two fields of the item decide most of
 * this: `_shared_by` marks somebody else's record, a missing id marks a result from an outside
 * source, and the person's own records have an id but no `_shared_by`.
 */
import type { Action } from '@/components/ui/ActionSheet.svelte';
import type { Hit } from '@/components/food-search/finder.svelte';
import { FOODS, isOwn, type Found } from '@/components/food-search/tabs';
import type { MealDraft } from '@/domain/records';
import type { TextKey } from '@/i18n';
import { openEditor } from '../editing';
import { cloneMeal, copyShared, removeItem } from '../own-records';
import type { FoodsTaps } from '../taps.svelte';

export interface ItemAction extends Omit<Action, 'label'> {
  label: TextKey;
  fits: (item: Found, taps: FoodsTaps) => boolean;
  run: (hit: Hit, taps: FoodsTaps) => unknown;
}

const isFood = ({ finder }: FoodsTaps) => finder.tab === FOODS;

/** What can be done with one line of the list. */
export const ITEM_ACTIONS: readonly ItemAction[] = [
  {
    label: 'foods.menu.save_to_catalog',
    icon: 'bookmark_add',
    fits: (item) => !!item._shared_by,
    run: ({ item }, { finder }) => copyShared(finder, item),
  },
  {
    label: 'foods.detail.edit',
    icon: 'edit',
    fits: isOwn,
    run: ({ item }, { finder, slot }) => openEditor(finder, item, slot),
  },
  {
    label: 'foods.menu.clone',
    icon: 'content_copy',
    // Foods are left out because `cloneMeal` stores its copy with `createMeal`.
    fits: (item, taps) => isOwn(item) && !isFood(taps),
    run: ({ item }, { finder }) => cloneMeal(finder, item as MealDraft),
  },
  {
    label: 'foods.menu.select_multiple',
    icon: 'checklist',
    // Not offered while there is a slot, where a single food is to be logged.
    fits: (item, { slot }) => isOwn(item) && !slot,
    run: ({ item }, { selection }) => selection.start(item),
  },
  {
    label: 'common.delete',
    icon: 'delete',
    danger: true,
    fits: isOwn,
    run: ({ item }, { finder }) => removeItem(finder, item),
  },
  {
    label: 'foods.menu.save_to_foods',
    icon: 'bookmark_add',
    fits: ({ id }) => id === undefined,
    run: (hit, taps) => taps.keep(hit),
  },
];
