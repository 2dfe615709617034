import type { LocalId } from '@/domain/ids';
import type { DateKey, Food, FoodDraft } from '@/domain/records';
import { FOOD_COLUMNS, foodColumns, foodFromWire, foodToWire, type WireFood } from '@/domain/wire';
import { catalogueTable, newestFirst } from './catalogue';
import { read, transaction, type Sql } from './connection';
import { readMany } from './rows';

const foods = catalogueTable<FoodDraft, Food, WireFood, (typeof FOOD_COLUMNS)[number]>({
  table: 'foods',
  columns: FOOD_COLUMNS,
  toWire: foodToWire,
  toColumns: foodColumns,
  fromRow: foodFromWire,
  kept: ['favorite', 'source_app', 'source_external_id', 'source_url'],
  // Rows of earlier versions contain only the first category, while the server may know more.
  amend(wire, { category, categories }) {
    if (!categories && String(wire.categories ?? '') === (category ?? '')) wire.categories = null;
  },
});

/** All foods, the newest first. They are kept because a phone needs seconds to read thousands of them. */
let list: Food[] | undefined;

/** Call this within each transaction that writes to `foods` in another way. */
export const forgetFoods = () => void (list = undefined);

/** Changes one food in the database and in the list. */
async function change<Result>(
  work: (sql: Sql) => Promise<Result>,
  take: (foods: Food[], result: Result) => Food[],
): Promise<Result> {
  try {
    return await transaction(async (sql) => {
      const result = await work(sql);
      list &&= take(list, result);
      return result;
    });
  } catch (error) {
    forgetFoods();
    throw error;
  }
}
const replace = (foods: Food[], changed: Food | null) =>
  foods.map((food) => (food.id === changed?.id ? changed : food));

/** Returns the newest first. */
export async function dbGetFoods(): Promise<Food[]> {
  const known =
    list ??
    (await read(
      async (sql) =>
        (list ??= newestFirst(
          await readMany<WireFood>(sql, {
            table: 'foods',
            columns: foods.selected,
            long: ['nutrition', 'img_url', 'notes'],
            where: "deleted_at IS NULL AND visibility = 'private'",
          }),
        ).map(foodFromWire)),
    ));
  return [...known];
}

export const dbGetFood = (id: LocalId) => read((sql) => foods.get(sql, id));

const add = (all: Food[], created: Food) => [created, ...all];
export const dbCreateFood = (food: FoodDraft) => change((sql) => foods.create(sql, food), add);
export const dbCopyFood = (id: LocalId) => change((sql) => foods.copy(sql, id), add);

/** Returns null if there is no such food. */
export const dbUpdateFood = (id: LocalId, food: FoodDraft) =>
  change((sql) => foods.update(sql, id, food), replace);

export const dbBumpFoodUsage = (id: LocalId, date: DateKey) =>
  change(async (sql) => {
    await foods.use(sql, id, date);
    return foods.get(sql, id);
  }, replace);

export const dbDeleteFood = (id: LocalId) =>
  change(
    (sql) => foods.remove(sql, id),
    (all) => all.filter((food) => food.id !== id),
  );
