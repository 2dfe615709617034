/*
 * Stores saved meals and recipes, which share the table `meals` and differ only in `is_recipe`.
 * The shared catalogue code handles single rows, while the full list is read in parts of its own,
 * sorted and converted here. Each read or write opens its own read or transaction. Unlike foods,
 * no list stays in memory, so a write has nothing to keep in step and the next `dbGetMeals` reads
 * the table again.
 */
import type { LocalId } from '@/domain/ids';
import type { DateKey, Meal, MealDraft } from '@/domain/records';
import {
  MEAL_COLUMNS,
  mealColumns,
  mealFromWire,
  mealToWire,
  ownIngredient,
  type WireMeal,
} from '@/domain/wire';
import { catalogueTable, newestFirst } from './catalogue';
import { read, transaction } from './connection';
import { readMany } from './rows';

const meals = catalogueTable<MealDraft, Meal, WireMeal, (typeof MEAL_COLUMNS)[number]>({
  table: 'meals',
  columns: MEAL_COLUMNS,
  toWire: mealToWire,
  toColumns: (meal) => mealColumns(meal, ownIngredient),
  fromRow: mealFromWire,
  kept: [
    'favorite',
    'source_app',
    'source_external_id',
    'source_url',
    'import_warnings',
    'categories',
  ],
});

/** Returns saved meals or, with `recipes`, recipes. The newest come first. */
export const dbGetMeals = (recipes = false): Promise<Meal[]> =>
  read(async (sql) =>
    newestFirst(
      await readMany<WireMeal>(sql, {
        table: 'meals',
        columns: meals.selected,
        long: ['items', 'nutrition', 'img_url', 'notes'],
        where: `deleted_at IS NULL AND is_recipe = ${recipes ? 1 : 0}`,
      }),
    ).map(mealFromWire),
  );

export const dbGetMeal = (id: LocalId) => read((sql) => meals.get(sql, id));
export const dbCreateMeal = (meal: MealDraft) => transaction((sql) => meals.create(sql, meal));
/** Returns null if there is no such meal. */
export const dbUpdateMeal = (id: LocalId, meal: MealDraft) =>
  transaction((sql) => meals.update(sql, id, meal));
export const dbDeleteMeal = (id: LocalId) => transaction((sql) => meals.remove(sql, id));
export const dbCopyMeal = (id: LocalId) => transaction((sql) => meals.copy(sql, id));
/**
 * Passes on what `use` returns. `dbBumpFoodUsage` reads its row again because the list of foods
 * needs the new version, and there is no such list here.
 */
export const dbBumpMealUsage = (id: LocalId, date: DateKey) =>
  transaction((sql) => meals.use(sql, id, date));
