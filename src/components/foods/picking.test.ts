// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import type { Finder } from '@/components/food-search/finder.svelte';
import { FoodAmount } from '@/components/food-search/food-amount.svelte';
import { FOODS } from '@/components/food-search/tabs';
import { ZvApi } from '@/data/api';
import { addDiaryItems } from '@/day';
import { logFoods } from './picking';

vi.mock('@/data/api', () => ({ ZvApi: { createFood: vi.fn() } }));
vi.mock('@/day', () => ({ addDiaryItems: vi.fn() }));

test('a food from a database is added once, and logged with the chosen amount', async () => {
  // The catalogue knew the product already, with an amount of its own.
  const known = { id: 7, imgUrl: 'kept', portion: 330, nutrition: { calories: 139 } };
  vi.mocked(ZvApi.createFood).mockResolvedValue(known as never);
  // Only the first attempt to log fails, and it does so after the food has been created. The
  // second attempt uses the same `cola`, so it must not create the food again.
  vi.mocked(addDiaryItems).mockRejectedValueOnce(new Error('Not now'));

  const cola = new FoodAmount({ name: 'Cola', barcode: '1', nutrition: { calories: 42 } });
  cola.portion = '250';
  cola.quantity = '2';
  const slot = { meal: 1, date: '2026-03-10', replaces: 'tea' };
  const log = () => logFoods({ tab: FOODS, isMixed: false } as Finder, [cola], slot);
  await expect(log()).rejects.toThrow('Not now');
  await log();

  expect(ZvApi.createFood).toHaveBeenCalledOnce();
  // The id and picture come from the catalogue's record, but the typed portion of 250 replaces its
  // 330. The calories are for one portion: 42 × 250 / 100 = 105, without the quantity of 2.
  const logged = { id: 7, imgUrl: 'kept', portion: 250, quantity: 2, nutrition: { calories: 105 } };
  expect(addDiaryItems).toHaveBeenLastCalledWith(
    [expect.objectContaining(logged)],
    1,
    '2026-03-10',
    'tea',
  );
});

// Three slices of 25 g are 75 g, so the calories are 440 × 75 / 100 = 330 and the new record takes
// the typed amount. "Piece" isn't among the cake's units, so no weight follows from it, and the
// record keeps 100 g with 440.
test.each([
  ['slice', { portion: 3, unit: 'slice', nutrition: { calories: 330 } }],
  ['piece', { portion: 100, unit: 'g', nutrition: { calories: 440 } }],
])('a product that is logged as 3 "%s" keeps its weight', async (unit, kept) => {
  // Drops the calls of earlier tests, so that the check at the end sees only this one's.
  vi.mocked(ZvApi.createFood).mockClear();
  const alt_units = [{ abbr: 'slice', grams: 25 }];
  const cake = { name: 'Cake', portion: 100, unit: 'g', nutrition: { calories: 440 }, alt_units };
  const amount = new FoodAmount(cake);
  amount.portion = '3';
  amount.chooseUnit(unit);
  const slot = { meal: 1, date: '2026-03-10' };
  await logFoods({ tab: FOODS, isMixed: false } as Finder, [amount], slot);
  expect(ZvApi.createFood).toHaveBeenCalledWith(expect.objectContaining(kept));
});
