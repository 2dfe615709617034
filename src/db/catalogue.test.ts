/*
 * Checks how foods and meals are stored, changed, copied, listed and deleted, using the real
 * database functions on a phone simulated in this process. Every test begins with `start`, and the
 * exact lists it expects hold only if no rows are left from another test. Records go in as drafts
 * and are compared in their stored form, which can differ.
 */
import { expect, test } from 'vitest';
import { localId, serverId } from '@/domain/ids';
import type { FoodDraft } from '@/domain/records';
import { startPhone } from '../../dev/phone/in-process';

const start = () => {
  startPhone();
  return import('.');
};
/**
 * Only the first unit is usable: its name is trimmed to "tbsp". The second has no name and the
 * third weighs nothing, so both are dropped.
 */
const oats: FoodDraft = {
  name: 'Oats',
  nutrition: { calories: 370 },
  imgUrl: '/uploads/oats.jpg',
  categories: ['Grain', 'Breakfast'],
  alt_units: [
    { abbr: ' tbsp ', grams: 15 },
    { abbr: '', grams: 5 },
    { abbr: 'cup', grams: 0 },
  ],
  favorite: true,
  source_app: 'panvelo',
  source_url: 'https://recipes.example/1',
};

test('a food is read as it was saved, and a change keeps all other fields', async () => {
  const { dbCreateFood, dbUpdateFood, dbCopyFood, dbGetFoods } = await start();
  const food = await dbCreateFood(oats);
  const usable = { ...oats, alt_units: [{ abbr: 'tbsp', grams: 15 }], favorite: 1 };
  expect(food).toMatchObject({ ...usable, portion: 100, unit: 'g', server_id: null });

  const id = localId(food.id);
  // Categories and picture are missing here and end up empty, while `favorite` and `source_app`
  // are missing too but keep their stored values. Null counts as given, so it clears `source_url`.
  const renamed = { name: 'Rolled oats', nutrition: { calories: 380 }, source_url: null };
  expect(await dbUpdateFood(id, renamed)).toMatchObject({
    ...renamed,
    categories: [],
    imgUrl: '',
    favorite: 1,
    source_app: 'panvelo',
  });
  const copy = {
    name: 'Rolled oats (copy)',
    favorite: 0,
    source_app: null,
    nutrition: { calories: 380 },
  };
  expect(await dbCopyFood(id)).toMatchObject(copy);
  // The newest food comes first, so the copy stands before its original.
  expect(await dbGetFoods()).toMatchObject([copy, renamed]);
  expect(await dbUpdateFood(localId(99), oats)).toBeNull();
  await expect(dbCopyFood(localId(99))).rejects.toThrow('Food not found');
});

test('the list of foods is up to date after every change', async () => {
  const db = await start();
  const first = await db.dbCreateFood(oats);
  expect(await db.dbGetFoods()).toEqual([first]);
  const second = await db.dbCreateFood({ ...oats, name: 'Rye' });
  await db.dbBumpFoodUsage(localId(first.id), '2026-02-01');
  // The earlier date still counts as a use, but `last_used_at` keeps the later one.
  await db.dbBumpFoodUsage(localId(first.id), '2026-01-01');
  const used = { name: 'Oats', usage_count: 2, last_used_at: '2026-02-01' };
  expect(await db.dbGetFoods()).toMatchObject([{ name: 'Rye' }, used]);
  await db.dbDeleteFood(localId(second.id));
  expect(await db.dbGetFoods()).toMatchObject([used]);
  // A deleted food leaves the list at once, but can still be read by its id while the deletion
  // waits to be sent.
  expect(await db.dbGetFood(localId(second.id))).toMatchObject({ name: 'Rye' });
  await db.dbUpsertFromServer('foods', [{ id: serverId(7), name: 'Wheat' }]);
  expect(await db.dbGetFoods()).toHaveLength(2);
});

test('a list that is too long for one of the phone’s messages is complete', async () => {
  const { dbUpsertFromServer, dbGetFoods } = await start();
  const picture = 'data:image/jpeg;base64,'.padEnd(1_000_000, 'x');
  // One food per call keeps each write near a million characters. Only the list, with about twelve
  // million, is too long.
  for (let id = 1; id <= 12; id++)
    await dbUpsertFromServer('foods', [{ id: serverId(id), name: `Food ${id}`, img_url: picture }]);
  expect(await dbGetFoods()).toHaveLength(12);
});

test('meals and recipes', async () => {
  const { dbCreateMeal, dbUpdateMeal, dbGetMeal, dbGetMeals } = await start();
  const meal = {
    name: 'Porridge',
    nutrition: {},
    items: [{ name: 'Oats', nutrition: {}, id: localId(1) }],
  };
  // The cast lets through what the type forbids. The text '2.7' is cut to 2, not rounded, 0 is
  // raised to 1, and a missing number stays null.
  const servings = async (given: unknown) =>
    (await dbCreateMeal({ ...meal, servings: given as number })).servings;
  expect([await servings('2.7'), await servings(0), await servings(undefined)]).toEqual([
    2,
    1,
    null,
  ]);

  const recipe = {
    ...meal,
    is_recipe: true,
    categories: ['Breakfast'],
    import_warnings: ['No yield'],
  };
  const { id } = await dbCreateMeal(recipe);
  // Categories and warnings are missing from this change, but the recipe must keep both.
  await dbUpdateMeal(localId(id), { ...meal, is_recipe: true, name: 'Muesli' });
  const saved = { ...recipe, is_recipe: 1, name: 'Muesli', portion: 100, unit: 'g' };
  expect(await dbGetMeal(localId(id))).toMatchObject(saved);
  expect(await dbGetMeals(true)).toMatchObject([saved]);
  const meals = await dbGetMeals();
  // These are the three meals made by `servings`. The recipe is not among them.
  expect(meals).toHaveLength(3);
  expect(meals[0]).not.toHaveProperty('categories');
});
