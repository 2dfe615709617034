/*
 * Serves foods and meals from the phone's database through one set of operations, `records`, which
 * a `Kind` object adapts to foods or to meals. Drafts pass through `portable` before they are
 * stored and results through `loadable` before they are returned, while `tell` gets the stored
 * form. A write is awaited before `tell` is called, so a failed one is not announced. Recipes are
 * the meals that `dbGetMeals(true)` lists, and share the operations on single meals.
 */
import {
  dbBumpFoodUsage,
  dbCopyFood,
  dbCreateFood,
  dbDeleteFood,
  dbGetFood,
  dbGetFoods,
  dbUpdateFood,
  dbBumpMealUsage,
  dbCopyMeal,
  dbCreateMeal,
  dbDeleteMeal,
  dbGetMeal,
  dbGetMeals,
  dbUpdateMeal,
} from '@/db';
import { findSameBarcode } from '@/domain/food-form';
import { localId, type LocalId, type RowId, type ServerId } from '@/domain/ids';
import { isFrom, stated } from '@/domain/panvelo-import';
import type { DateKey, Food, FoodDraft, Meal, MealDraft } from '@/domain/records';
import {
  foodColumns,
  foodToPush,
  foodToWire,
  mealColumns,
  mealToPush,
  mealToWire,
  ownIngredient,
  type FoodRow,
  type MealRow,
} from '@/domain/wire';
import { translate, type TextKey } from '@/i18n';
import type { ZvApi } from '../contract';
import { loadable, portable } from '../pictures';
import type { TellServer } from './tell-server';

interface Kind<Draft, Saved> {
  /** The error message if there is no such record. */
  missing: TextKey;
  path: string;
  list(): Promise<Saved[]>;
  get(id: LocalId): Promise<Saved | null>;
  create(draft: Draft): Promise<Saved>;
  update(id: LocalId, draft: Draft): Promise<Saved | null>;
  remove(id: LocalId): Promise<unknown>;
  copy(id: LocalId): Promise<Saved>;
  use(id: LocalId, date: DateKey): Promise<unknown>;
  /** The record in the form in which a sync sends it. */
  sent(saved: Saved): object;
}

const foodKind: Kind<FoodDraft, Food> = {
  missing: 'errors.food_not_found',
  path: '/api/foods',
  list: dbGetFoods,
  get: dbGetFood,
  create: dbCreateFood,
  update: dbUpdateFood,
  remove: dbDeleteFood,
  copy: dbCopyFood,
  use: dbBumpFoodUsage,
  sent: (food) => foodToPush({ ...food, ...foodColumns(foodToWire(food)) } as FoodRow, ''),
};
const mealKind: Kind<MealDraft, Meal> = {
  missing: 'errors.meal_not_found',
  path: '/api/meals',
  // Meals and recipes come from separate queries. `create` searches this list for an earlier
  // import, and would add a second copy of a recipe if the recipes were left out.
  list: async () => [...(await dbGetMeals()), ...(await dbGetMeals(true))],
  get: dbGetMeal,
  create: dbCreateMeal,
  update: dbUpdateMeal,
  remove: dbDeleteMeal,
  copy: dbCopyMeal,
  use: dbBumpMealUsage,
  sent: (meal) =>
    mealToPush({ ...meal, ...mealColumns(mealToWire(meal), ownIngredient) } as MealRow, ''),
};

/** The operations on one food or one meal. */
function records<Draft extends FoodDraft | MealDraft, Saved extends Draft>(
  kind: Kind<Draft, Saved>,
  tell: TellServer,
) {
  const { path } = kind;
  async function update(id: RowId, draft: Draft): Promise<Saved> {
    const saved = await kind.update(localId(id), portable(draft));
    // Without such a row nothing was changed, so this throws before `tell` is reached.
    if (!saved) throw new Error(translate(kind.missing));
    tell(saved, (there) => ['PUT', `${path}/${there}`, kind.sent(saved)]);
    return loadable(saved);
  }
  return {
    async get(id: RowId): Promise<Saved | null> {
      const saved = await kind.get(localId(id));
      return saved && loadable(saved);
    },
    /** Changes the record that came from the same source before, as a server does. */
    async create(draft: Draft): Promise<Saved> {
      // A draft without `source_external_id` can't have an earlier import, so the list isn't even
      // read and a new row is created.
      const known =
        draft.source_external_id && (await kind.list()).find((one) => isFrom(one, draft));
      // The order of the spreads matters: the draft's stated values win over the known ones, and
      // `id` comes last, so row 7 stays row 7 even if the draft carries the id 9.
      if (known) return update(known.id!, { ...known, ...stated(draft), id: known.id });
      const saved = await kind.create(portable(draft));
      tell(saved);
      return loadable(saved);
    },
    update,
    async remove(id: RowId) {
      await kind.remove(localId(id));
      tell(null, 'push now');
      return { ok: true };
    },
    async use(id: RowId, date: DateKey) {
      await kind.use(localId(id), date);
      // The row is read again after the count has changed, so that `tell` gets its present state,
      // or null if there is none. The request carries just the date, not the record.
      tell(await kind.get(localId(id)), (there) => ['POST', `${path}/${there}/used`, { date }]);
      return { ok: true };
    },
    /** A phone alone knows only its own records, so the id is that of a local row. */
    copy: async (id: ServerId): Promise<Saved> => loadable(await kind.copy(localId(id))),
  };
}

export function phoneCatalogue(tell: TellServer) {
  const food = records(foodKind, tell);
  const meal = records(mealKind, tell);
  const getFoods = async () => (await dbGetFoods()).map(loadable);
  const getMeals = async () => (await dbGetMeals()).map(loadable);
  const getRecipes = async () => (await dbGetMeals(true)).map(loadable);
  /** Returns the existing food if the person has one with this barcode, as a server does. */
  const createFood = async (draft: FoodDraft): Promise<Food> => {
    const { barcode } = draft;
    // Without a barcode there is nothing to compare, so the foods aren't loaded here.
    const own = barcode ? await getFoods() : [];
    // A food from the same source must reach `food.create`, which updates it. The barcode match
    // would return the old food unchanged and drop the new values. For any other draft, such as
    // one typed in with the barcode of food 7, food 7 is returned and nothing is written.
    const isImported = own.some((one) => isFrom(one, draft));
    return (!isImported && findSameBarcode(own, { barcode })) || food.create(draft);
  };
  // Here the group lists are simply the person's own. The backend with a server spreads these
  // members first, then replaces the group lists and the copying with its own.
  return {
    getFoods,
    getGroupFoods: getFoods,
    getFood: food.get,
    createFood,
    updateFood: food.update,
    deleteFood: food.remove,
    markFoodUsed: food.use,
    copyFood: food.copy,

    getMeals,
    getRecipes,
    getGroupMeals: getMeals,
    getGroupRecipes: getRecipes,
    getMeal: meal.get,
    createMeal: meal.create,
    updateMeal: meal.update,
    deleteMeal: meal.remove,
    markMealUsed: meal.use,
    copyMeal: meal.copy,
  } satisfies Partial<ZvApi>;
}
