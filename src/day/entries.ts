import { get } from 'svelte/store';
import { accountGeneration } from '@/app/session';
import { ZvApi } from '@/data/api';
import { splitRecipe } from '@/domain/amount';
import {
  addItems,
  changeIngredient,
  changeItem,
  clearMeal,
  mealItems,
  moveMeal,
  removeIngredient,
  removeItem,
  removeItems,
  replaceItem,
  type IngredientRef,
  type ItemChange,
} from '@/domain/day';
import {
  needsDevice,
  newEntry,
  quickCalories,
  type Loggable,
  type QuickCalories,
} from '@/domain/entry';
import type { DateKey, DiaryDay, DiaryItem, SplitItem } from '@/domain/records';
import { nowIso } from '@/platform/clock';
import { newUuid } from '@/platform/random';
import { changeDay } from './change-day';
import { catalogueId, installId } from './food-of-entry';
import { inTurn, readDay } from './read-day';
import { currentDate } from './state';

/*
 * The operations on a day's entries. Each takes the date that it is meant for, or else uses the one
 * in the diary, and rejects if nothing was saved.
 */

type When = DateKey | null;
const dayOf = (date?: When) => date || get(currentDate);

async function countUse(entry: DiaryItem, date: DateKey) {
  const id = typeof entry.id === 'number' ? await catalogueId(entry) : null;
  if (id === null) return;
  await (entry.is_recipe ? ZvApi.markMealUsed(id, date) : ZvApi.markFoodUsed(id, date));
}

/** A food, a recipe or an entry, and the meal that it is logged to. */
export interface Eaten {
  food: Loggable;
  meal: number;
}

export async function newEntries(eaten: readonly Eaten[]): Promise<DiaryItem[]> {
  const at = nowIso();
  const device = eaten.some(({ food }) => needsDevice(food)) ? await installId() : undefined;
  return eaten.map(({ food, meal }) => newEntry(food, { uuid: newUuid(), meal, at, device }));
}

export function countUses(entries: readonly DiaryItem[], date: DateKey) {
  for (const entry of entries) countUse(entry, date).catch(() => {});
}

/**
 * Logs foods, recipes or entries in one edit of the day, with the amounts that they have:
 * `nutrition` belongs to one `portion`, and `quantity` counts the portions. They take the place of
 * the entries in `replaced`. Returns the stored entries. Once `signal` is aborted, nothing is
 * written any more.
 */
export async function addDiaryItems(
  foods: readonly Loggable[],
  meal = 0,
  when?: When,
  replaced?: string,
  signal?: AbortSignal,
): Promise<DiaryItem[]> {
  const account = accountGeneration();
  const date = dayOf(when);
  const entries = await newEntries(foods.map((food) => ({ food, meal: Number(meal) || 0 })));
  function edit(day: DiaryDay): DiaryDay {
    signal?.throwIfAborted();
    return replaced ? replaceItem(day, replaced, entries) : addItems(day, entries);
  }
  const { items } = await changeDay(date, edit, account);
  countUses(entries, date);
  return items.filter(({ uuid }) => entries.some((entry) => entry.uuid === uuid));
}

export const addDiaryItem = (food: Loggable, meal?: number, when?: When, replaced?: string) =>
  addDiaryItems([food], meal, when, replaced);

export const addQuickCalories = async (
  entry: QuickCalories & { meal?: number; date?: When },
): Promise<DiaryItem[]> => addDiaryItem(quickCalories(entry), entry.meal, entry.date);

export async function updateDiaryItem(uuid: string, change: ItemChange, when?: When) {
  await changeDay(dayOf(when), (day) => changeItem(day, uuid, change));
}

export async function removeDiaryItem(uuid: string, when?: When) {
  await changeDay(dayOf(when), (day) => removeItem(day, uuid));
}

/** Entries that are already deleted are no error. */
export async function removeDiaryItems(uuids: ReadonlySet<string>, when?: When) {
  await changeDay(dayOf(when), (day) => removeItems(day, uuids));
}

export async function updateSplitChild(
  ingredient: IngredientRef,
  changes: Partial<SplitItem>,
  when?: When,
) {
  await changeDay(dayOf(when), (day) => changeIngredient(day, ingredient, changes));
}

/** Removing the last ingredient removes the entry, too. */
export async function removeSplitChild(ingredient: IngredientRef, when?: When) {
  await changeDay(dayOf(when), (day) => removeIngredient(day, ingredient));
}

async function recipeOf(entry: DiaryItem) {
  if (entry.items?.length) return { items: entry.items };
  if (!entry.is_recipe) return null;
  try {
    const id = await catalogueId(entry);
    return id === null ? null : await ZvApi.getMeal(id);
  } catch {
    return null;
  }
}

/** Replaces a recipe by its ingredients. Returns false when they can't be found. */
export async function splitRecipeItem(entry: DiaryItem, when?: When): Promise<boolean> {
  const account = accountGeneration();
  const date = dayOf(when);
  const recipe = entry._splitItems?.length ? null : await recipeOf(entry);
  if (!recipe?.items.length) return false;
  const at = nowIso();
  const device = await installId();
  const split = (item: DiaryItem) => ({ _splitItems: splitRecipe(item, recipe, at, device) });
  await changeDay(date, (day) => changeItem(day, entry.uuid, split), account);
  return true;
}

/** Copies entries. Each copy keeps the link to its food, but doesn't count as another use of it. */
export async function copyDiaryItems(
  items: readonly DiaryItem[],
  meal: number,
  when?: When,
  account?: number,
): Promise<void> {
  const addedAt = nowIso();
  const copies = items.map((item) => ({ ...item, uuid: newUuid(), meal, addedAt }));
  await changeDay(dayOf(when), (day) => addItems(day, copies), account);
}

/** Copies a meal to another day, or within the same one. Returns the number of entries. */
export async function copyMealToDate(
  from: number,
  target: DateKey,
  to: number,
  when?: When,
): Promise<number> {
  const account = accountGeneration();
  const date = dayOf(when);
  const items = mealItems(await inTurn(date, () => readDay(date)), from);
  if (items.length) await copyDiaryItems(items, to, target, account);
  return items.length;
}

export const copyMealItems = (from: number, to: number, when?: When) =>
  copyMealToDate(from, dayOf(when), to, when);

/** Returns how many entries were moved. */
export async function moveMealItems(from: number, to: number, when?: When): Promise<number> {
  let count = 0;
  await changeDay(dayOf(when), (day) => {
    count = mealItems(day, from).length;
    return moveMeal(day, from, to);
  });
  return count;
}

/** Returns how many entries were removed. */
export async function clearMealItems(slot: number, when?: When): Promise<number> {
  let count = 0;
  await changeDay(dayOf(when), (day) => {
    count = mealItems(day, slot).length;
    return clearMeal(day, slot);
  });
  return count;
}
