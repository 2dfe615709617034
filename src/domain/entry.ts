import { roundTo, toNumber } from './arithmetic';
import type { ServerId } from './ids';
import { portionNutrition } from './nutrition';
import type { DiaryItem, NutritionMap, SplitItem } from './records';

/** Anything that can be logged: a food with an amount, a recipe, or an entry of another day. */
export interface Loggable extends Partial<Omit<DiaryItem, 'nutrition'>> {
  nutrition?: NutritionMap;
  server_id?: ServerId | null;
}

/** The fields that are stored with an entry, in the order in which they are written. */
const FIELDS = [
  'uuid',
  'meal',
  'addedAt',
  'updatedAt',
  'type',
  'id',
  'food_server_id',
  'is_recipe',
  'food_device',
  'name',
  'brand',
  'portion',
  'unit',
  'quantity',
  'nutrition',
  'notes',
  'imgUrl',
  'source',
  'source_meal_id',
] as const;

/** Returns an entry with only its own fields, because it is often made from a food, which has more. */
export function pickDiaryItemFields<Item extends Partial<SplitItem>>(item: Item): Item {
  const whole = { ...item, nutrition: portionNutrition(item) };
  const fields = FIELDS.flatMap((field) =>
    whole[field] === undefined ? [] : [[field, whole[field]]],
  );
  const ingredients = item._splitItems?.map(pickDiaryItemFields);
  return { ...Object.fromEntries(fields), ...(ingredients && { _splitItems: ingredients }) };
}

/** Returns the food's id on the server, or null if only one device knows the food. */
function foodServerId({ server_id, food_server_id, id }: Loggable): ServerId | null {
  if (server_id !== undefined) return server_id;
  if (food_server_id !== undefined) return food_server_id;
  return typeof id === 'number' ? (id as ServerId) : null;
}

/** Whether an entry has to say on which device its food is. */
export const needsDevice = (food: Loggable) =>
  typeof food.id === 'number' && !food.food_device && foodServerId(food) === null;

/**
 * Returns the fields that connect an entry with its food. On a phone, `device` is the installation
 * that logs it.
 */
export const foodLink = (food: Loggable, device?: string) => ({
  food_server_id: foodServerId(food),
  ...(device && needsDevice(food) && { food_device: device }),
});

/**
 * Makes a new entry. The food contains the amount: `portion`, `unit`, `quantity`, and the
 * `nutrition` of one portion.
 */
export function newEntry(
  food: Loggable,
  { uuid, meal, at, device }: { uuid: string; meal: number; at: string; device?: string },
): DiaryItem {
  const link = foodLink(food, device);
  return pickDiaryItemFields<DiaryItem>({
    name: '',
    nutrition: {},
    ...food,
    uuid,
    meal,
    addedAt: at,
    ...link,
  });
}

export interface QuickCalories {
  kcal: number | string;
  name?: string | null;
  proteins?: number | string | null;
  carbohydrates?: number | string | null;
  fat?: number | string | null;
}

export const QUICK_CALORIES = 'Quick Calories';

/**
 * Makes the content of an entry that has only energy and macros. Macros that aren't above 0 are
 * left out.
 */
export function quickCalories(
  entry: QuickCalories,
): Pick<DiaryItem, 'type' | 'name' | 'nutrition'> {
  // 100 kJ stay 100 kJ only with decimals.
  const calories = roundTo(toNumber(entry.kcal), 4);
  if (Math.round(calories) <= 0) throw new Error('Quick Calories requires a positive kcal value.');
  const nutrition: NutritionMap = { calories };
  for (const macro of ['proteins', 'carbohydrates', 'fat'] as const) {
    const grams = roundTo(toNumber(entry[macro]), 1);
    if (grams > 0) nutrition[macro] = grams;
  }
  return {
    type: 'quick_calories',
    name: (entry.name ?? '').trim().slice(0, 60) || QUICK_CALORIES,
    nutrition,
  };
}
