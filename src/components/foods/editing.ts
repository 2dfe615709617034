import { navigateTo } from '@/app/navigation';
import { readScroll } from '@/components/ui/scroll';
import { handOver } from '@/day';
import type { MealDraft } from '@/domain/records';
import type { Finder } from './finder.svelte';
import { FOODS, isOwn, RECIPES, TABS, type Found } from './tabs';

/** Opens the editor of the list that is shown, and remembers the place in it. */
function open({ tab, slot }: Finder, record: Found | null) {
  handOver({ foodsScrollY: readScroll(), foodsActiveTab: TABS.indexOf(tab) });
  // By its address an own record is found again after a reload.
  const address = record && isOwn(record) ? `/${record.id}` : '';
  const prefill = record && { ...record };
  if (tab === FOODS) {
    handOver({ foodPrefill: prefill, foodStore: tab.store, foodDiaryCtx: slot });
    void navigateTo(`/foods/edit${address}`);
  } else {
    handOver({ mealPrefill: prefill as MealDraft | null, mealIsRecipe: tab === RECIPES });
    void navigateTo(`/meal-editor${address}`);
  }
}

export const edit = (finder: Finder, item: Found) => open(finder, item);

/** A new one, named as it was searched in vain. */
export const create = (finder: Finder, name = '') =>
  open(finder, name ? { name, nutrition: {}, ...(finder.tab !== FOODS && { items: [] }) } : null);
