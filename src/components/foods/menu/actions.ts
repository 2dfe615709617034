import type { Action } from '@/components/ui/ActionSheet.svelte';
import type { Hit } from '@/components/food-search/finder.svelte';
import { FOODS, isOwn, type Found } from '@/components/food-search/tabs';
import type { MealDraft } from '@/domain/records';
import { translate } from '@/i18n';
import { edit } from '../editing';
import { clone, copyShared, removeItem } from '../own-records';
import type { FoodsTaps } from '../taps.svelte';

export interface ItemAction extends Action {
  fits: (item: Found, taps: FoodsTaps) => boolean;
  run: (hit: Hit, taps: FoodsTaps) => unknown;
}

const isFood = ({ finder }: FoodsTaps) => finder.tab === FOODS;

/** What can be done with one line of the list. */
export const itemActions = (): ItemAction[] => [
  {
    label: 'Save to My Catalog',
    icon: 'bookmark_add',
    fits: (item) => !!item._shared_by,
    run: ({ item }, { finder }) => copyShared(finder, item),
  },
  {
    label: translate('foods.detail.edit'),
    icon: 'edit',
    fits: isOwn,
    run: ({ item }, { finder, slot }) => edit(finder, item, slot),
  },
  {
    label: 'Clone',
    icon: 'content_copy',
    fits: (item, taps) => isOwn(item) && !isFood(taps),
    run: ({ item }, { finder }) => clone(finder, item as MealDraft),
  },
  {
    label: 'Select Multiple',
    icon: 'checklist',
    fits: (item, { slot }) => isOwn(item) && !slot,
    run: ({ item }, { selection }) => selection.start(item),
  },
  {
    label: translate('common.delete'),
    icon: 'delete',
    danger: true,
    fits: isOwn,
    run: ({ item }, { finder }) => removeItem(finder, item),
  },
  {
    label: 'Save to My Foods',
    icon: 'bookmark_add',
    fits: ({ id }) => id === undefined,
    run: (hit, taps) => taps.keep(hit),
  },
];
