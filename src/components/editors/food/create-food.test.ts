/*
 * Runs createFood against an in-memory ZvApi that keeps foods in an array and remembers which food
 * answered each client_key. The tests repeat a save with the same key but changed values, and
 * check both what the caller gets back and what ends up stored.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Food, FoodDraft } from '@/domain/records';
import { createFood } from './create-food';

/**
 * Like a server, it returns the existing food if it knows the key or the barcode, and doesn't
 * change it.
 */
const { foods, answered, ZvApi } = vi.hoisted(() => {
  const foods: Food[] = [];
  const answered = new Map<string, Food>();
  return {
    foods,
    answered,
    ZvApi: {
      async createFood({ client_key = '', ...food }: FoodDraft) {
        const existing =
          answered.get(client_key) ??
          foods.find((one) => food.barcode && one.barcode === food.barcode);
        if (!existing) foods.push({ ...food, id: foods.length + 1 } as Food);
        answered.set(client_key, existing ?? foods.at(-1)!);
        // The copy keeps a later updateFood from changing an answer the caller already holds.
        return { ...answered.get(client_key)! };
      },
      async updateFood(id: number, food: FoodDraft) {
        // Ids are positions plus one. The stored object is changed in place, so the entry in
        // answered changes with it.
        return Object.assign(foods[id - 1]!, food);
      },
    },
  };
});
vi.mock('@/data/api', () => ({ ZvApi }));

const tofu = (calories: number, barcode = ''): FoodDraft => ({
  name: 'Tofu',
  barcode,
  nutrition: { calories },
});
beforeEach(() => {
  // Emptied in place because the mock holds this very array; ids start at 1 again.
  foods.length = 0;
  answered.clear();
});

test('if an answer was lost, a second try changes the same food and makes no second one', async () => {
  await createFood(tofu(70), 'key');
  expect((await createFood(tofu(76), 'key')).food).toMatchObject({ id: 1 });
  expect(foods).toMatchObject([tofu(76)]);
});

test('a new food never takes over another one’s barcode, however often it is saved', async () => {
  const cola = { name: 'Cola', barcode: '123', nutrition: { calories: 42 } };
  await createFood(cola, 'other');
  for (const [calories, barcode] of [
    [70, '123'],
    [75, '123'],
    [76, ''],
  ] as const) {
    // With '123' the first request returns the cola, so createFood asks again without the barcode
    // and gets food 2.
    const { food, holder } = await createFood(tofu(calories, barcode), 'key');
    expect([food.id, food.barcode, holder?.name]).toEqual([2, '', barcode ? 'Cola' : undefined]);
  }
  expect(foods).toMatchObject([cola, tofu(76)]);
});
