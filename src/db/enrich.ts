/*
 * Completes diary entries with units, source data and pictures from the local catalogue when a day
 * is read. One query each collects the foods and recipes that could match, by id or name, and the
 * stricter choice between them is made in memory. Units follow the reference that an entry has to
 * its food, while pictures also need the same name. The entries passed in are copied, not changed.
 */
import { diaryFoodRef } from '@/domain/food-ref';
import type { LocalId, ServerId } from '@/domain/ids';
import type { DiaryItem } from '@/domain/records';
import { parseAltUnits } from '@/domain/units';
import type { Reader } from './connection';
import { ownInstallIds } from './install';
import { eachItem, editEach, isNumber, plainName, tableOf, type Item } from './items';
import { listed } from './rows';

interface FoodFound {
  id: LocalId;
  server_id: ServerId | null;
  name: string;
  brand: string | null;
  img_url: string | null;
  nutrition_basis: string | null;
  alt_units: string | null;
  density_g_ml: number | null;
  category: string | null;
  barcode: string | null;
}
type MealFound = Pick<FoodFound, 'id' | 'name' | 'img_url'>;

/**
 * Parts are compared in their plain form, so ' OATS ' finds 'Oats'. The line break separates them.
 */
const keyOf = (...parts: unknown[]) => parts.map(plainName).join('\n');
const trimmed = (item: Item) => String(item.name ?? '').trim();

function findFoods(sql: Reader, items: DiaryItem[]): Promise<FoodFound[]> {
  const foods = eachItem(items).filter((item) => tableOf(item) === 'foods');
  if (!foods.length) return Promise.resolve([]);
  // This finds more than is needed, since a local id may mean a different food on another phone.
  // `foodOf` and the picture keys sort that out. The order by id matters to `addImages`, where the
  // first or the last food with the same key wins.
  return sql.query(
    `SELECT id, server_id, name, brand, img_url, nutrition_basis, alt_units, density_g_ml, category,
       barcode FROM foods
     WHERE deleted_at IS NULL AND (id IN (SELECT value FROM json_each(?))
       OR server_id IN (SELECT value FROM json_each(?))
       OR name COLLATE NOCASE IN (SELECT value FROM json_each(?)))
     ORDER BY id`,
    [
      listed(foods.map((item) => item.id).filter(isNumber)),
      listed(foods.map((item) => item.food_server_id).filter(isNumber)),
      listed(foods.map(trimmed)),
    ],
  );
}

function findMeals(sql: Reader, items: DiaryItem[]): Promise<MealFound[]> {
  const recipes = items.filter((item) => item.is_recipe);
  // Most of the work is spared for days without recipes, because no query runs.
  if (!recipes.length) return Promise.resolve([]);
  return sql.query(
    `SELECT id, name, img_url FROM meals
     WHERE deleted_at IS NULL AND (id IN (SELECT value FROM json_each(?))
       OR name COLLATE NOCASE IN (SELECT value FROM json_each(?)))
     ORDER BY id`,
    [listed(recipes.map((item) => item.id).filter(isNumber)), listed(recipes.map(trimmed))],
  );
}

/** Adds what an entry doesn't store of its food: its units, and its source. */
function addUnits(items: DiaryItem[], foods: FoodFound[], own: Set<string>): DiaryItem[] {
  const byId = new Map(foods.map((food) => [food.id, food]));
  // Foods without a server id share the null key here, so only `byId` can tell them apart.
  const byServerId = new Map(foods.map((food) => [food.server_id, food]));

  function foodOf(item: Item): FoodFound | undefined {
    const ref = diaryFoodRef(item, true);
    if (!ref || tableOf(item) === 'meals') return undefined;
    // The server's id is tried alone. If no food has it, the local id isn't used instead.
    if ('serverId' in ref) return byServerId.get(ref.serverId);
    const food = byId.get(ref.localId);
    if (!food || !ref.unsent) return food;
    // A local id is only valid on the phone that assigned it. Without a device the name has to
    // confirm it: an entry 'Rye' with id 5 doesn't get the units of food 5 if that is 'Oats'.
    const mine = item.food_device
      ? own.has(item.food_device)
      : plainName(item.name) === plainName(food.name);
    // An unsent reference can only mean a food that has no server id either.
    return mine && food.server_id === null ? food : undefined;
  }

  return editEach(items, (item) => {
    const food = foodOf(item);
    if (!food) return item;
    const { nutrition_basis, density_g_ml, category, barcode } = food;
    const alt_units = parseAltUnits(food.alt_units);
    const known = { nutrition_basis, alt_units, density_g_ml, category, barcode };
    // What the entry itself says takes precedence. Only fields that are null or absent are filled,
    // and only if the food has a value.
    const missing = Object.entries(known).filter(
      ([field, value]) => value !== null && (item as Record<string, unknown>)[field] == null,
    );
    return { ...item, ...Object.fromEntries(missing) };
  }) as DiaryItem[];
}

/** Adds the current picture from the catalogue to entries that have none or an old one. */
function addImages(items: DiaryItem[], foods: FoodFound[], meals: MealFound[]): DiaryItem[] {
  const pictures = new Map<string, string>();
  // Keeps the picture that was set first, unlike `pictures.set`, which replaces it. If foods 3 and
  // 8 are both 'Milk' of one brand, the name alone leads to 3, and name with brand to 8.
  const first = (key: string, url: string) => pictures.has(key) || pictures.set(key, url);
  for (const { id, name, brand, img_url } of foods.filter((food) => food.img_url)) {
    // The name is part of the key, so an id that means another food here, or a food renamed since,
    // doesn't give a wrong picture.
    pictures.set(keyOf('food', 'id', id, name), img_url!);
    pictures.set(keyOf('food', 'brand', name, brand), img_url!);
    first(keyOf('food', 'name', name), img_url!);
  }
  for (const { id, name, img_url } of meals.filter((meal) => meal.img_url)) {
    pictures.set(keyOf('meal', 'id', id, name), img_url!);
    first(keyOf('meal', 'name', name), img_url!);
  }
  return items.map((item) => {
    const kind = item.is_recipe ? 'meal' : 'food';
    // Goes from the most exact match to the least, then to the picture stored with the entry.
    // Recipes have no brand keys, so that step finds nothing for them.
    const imgUrl =
      pictures.get(keyOf(kind, 'id', item.id, item.name)) ??
      pictures.get(keyOf(kind, 'brand', item.name, item.brand)) ??
      pictures.get(keyOf(kind, 'name', item.name)) ??
      item.imgUrl ??
      '';
    return { ...item, imgUrl };
  });
}

/** Completes entries for the screens with data from the catalogue. None of it is stored with them. */
export async function enrichItems(sql: Reader, items: DiaryItem[]): Promise<DiaryItem[]> {
  if (!items.length) return items;
  try {
    const [foods, meals] = await Promise.all([findFoods(sql, items), findMeals(sql, items)]);
    const own = items.some((item) => item.food_device)
      ? await ownInstallIds(sql)
      : new Set<string>();
    return addImages(addUnits(items, foods, own), foods, meals);
  } catch {
    // A day without catalogue data is still usable, so a failed query must not keep it from being
    // shown.
    return items;
  }
}
