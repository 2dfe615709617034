// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { Nutrition } from '@/domain/nutrition';

const egg = { name: 'Egg', portion: 1, unit: 'piece', nutrition: { calories: 78 } };
// The catalogue knows the egg only by the piece, so nothing says what a piece weighs.
vi.mock('@/day', () => ({ foodOfEntry: async () => egg }));

import { EatenAmount } from './amount.svelte';

test('a weight of something that nobody has weighed is saved as the preview shows it', async () => {
  const item = { ...egg, portion: 60, unit: 'g', quantity: 1 };
  const amount = new EatenAmount(item, true);
  // The unit stays `g`, so `read` takes the food as far as it is loaded and doesn't wait for it.
  await vi.waitFor(() => expect(amount.countedAs).toBeTruthy());
  // Twice the 60 g, yet both results stay at 78.
  amount.portion = '120';
  const saved = Nutrition.calculate({ ...item, ...(await amount.read())(item) });
  expect([amount.preview.calories, saved.calories]).toEqual([78, 78]);
});
