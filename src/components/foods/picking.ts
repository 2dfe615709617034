import { get } from 'svelte/store';
import type { Finder } from '@/components/food-search/finder.svelte';
import type { FoodAmount } from '@/components/food-search/food-amount.svelte';
import { entryOf, makeOwn, partsOf } from '@/components/food-search/make';
import { isOwn, TABS, type Found } from '@/components/food-search/tabs';
import { dayLabel } from '@/components/ui/day-label';
import { ZvApi } from '@/data/api';
import { addDiaryItems, currentDate } from '@/day';
import { withDensity } from '@/domain/amount';
import { positiveOr } from '@/domain/arithmetic';
import type { Loggable } from '@/domain/entry';
import { missingItemNames } from '@/domain/missing-items';
import type { DiaryItem } from '@/domain/records';
import { areRelated } from '@/domain/units';
import { translate } from '@/i18n';
import type { Slot } from './slot';

/*
 * Each of these functions logs foods in one edit of the day. Either everything is logged, or
 * nothing is and the function throws. They return the toasts to show.
 */

export interface FoodsToast {
  text: string;
  type: 'success' | 'error' | 'info';
  duration: number;
}

const success = (text: string): FoodsToast => ({ text, type: 'success', duration: 2500 });
/** Names the day if the diary shows another one. */
export function addedToast({ replaces, name: meal, date }: Slot): FoodsToast {
  if (!meal)
    return success(
      translate(replaces ? 'diary.toast.item_replaced' : 'foods.toast.added_to_diary'),
    );
  if (!date || date === get(currentDate))
    return success(translate('foods.detail.added_to', { meal }));
  const day = dayLabel(date, translate);
  return success(translate('foods.detail.added_to_day', { meal, day }));
}
const copied = (isCopy: boolean) =>
  isCopy ? [success(translate('foods.toast.saved_to_catalog'))] : [];

/** Logs foods with the amounts that were typed, not those of the catalogue. */
export async function logFoods(
  finder: Finder,
  amounts: readonly FoodAmount[],
  { meal, date, replaces }: Slot,
  done = success(translate('foods.toast.added_items', { count: amounts.length })),
): Promise<FoodsToast[]> {
  const entries: Loggable[] = [];
  let hasCopy = false;
  for (const amount of amounts) {
    const { food, entry } = amount;
    // As "3 pieces" nobody would know the product's weight any more, so it stays as its packet says.
    const isMeasured = areRelated(food.unit || 'g', entry.unit, withDensity(food));
    const record = await makeOwn(finder, food, isMeasured ? entry : food);
    entries.push(entryOf(amount, record));
    hasCopy ||= !!record && !!amount.food._shared_by;
  }
  await addDiaryItems(entries, meal, date, replaces);
  return [...copied(hasCopy), done];
}

async function logEntries(entries: readonly Loggable[], { meal, date, replaces }: Slot) {
  const counted = entries.map((entry) => ({ ...entry, quantity: positiveOr(1, entry.quantity) }));
  try {
    await addDiaryItems(counted, meal, date, replaces);
  } catch (error) {
    console.warn('[foods] meal failed to log:', (error as Error).message);
    throw new Error(translate('foods.toast.meal_none_added'), { cause: error });
  }
}

export async function logMeal(finder: Finder, found: Found, slot: Slot): Promise<FoodsToast[]> {
  const { library } = finder;
  const date = slot.date ?? get(currentDate);
  const copy = await makeOwn(finder, found);
  const meal: Found = copy ?? found;
  await logEntries(partsOf(meal), { ...slot, date });
  if (isOwn(meal)) ZvApi.markMealUsed(meal.id!, date).catch(() => {});
  // The ingredients of somebody else's meal aren't in the person's library, so none of them can be
  // missing there.
  const isKnown = !library.hasFailed && !library.isLoading && !found._shared_by;
  const known = isKnown ? TABS.map((tab) => library.own(tab).items) : [];
  const names = missingItemNames(meal.items, known).join(', ');
  if (!names) return [...copied(!!copy), addedToast(slot)];
  const text = translate('foods.toast.meal_stale_ingredients', { names });
  return [{ text, type: 'info', duration: 6000 }];
}

export async function logMeals(meals: readonly Found[], slot: Slot): Promise<FoodsToast[]> {
  await logEntries(meals.flatMap(partsOf), slot);
  return [success(translate('foods.toast.added_meals', { count: meals.length }))];
}

/** Logs the entries of another day again. */
export async function logAgain(
  name: string,
  entries: readonly DiaryItem[],
  slot: Slot,
): Promise<FoodsToast[]> {
  await logEntries(entries, slot);
  return [success(translate('foods.toast.added_named', { name }))];
}
