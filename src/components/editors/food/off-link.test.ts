// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { formOf } from '@/domain/food-form';
import type { OutsideFood } from '@/domain/outside/outside-food';
import { OffLink } from './off-link.svelte';
import { TypedFood } from './typed-food.svelte';

const { lookupBarcode } = vi.hoisted(() => ({ lookupBarcode: vi.fn() }));
vi.mock('@/data/sources/open-food-facts', () => ({
  lookupBarcode,
  offNutritionInfo: () => ({ present: ['calories'], full: true }),
}));

const product = {
  name: 'Cola',
  barcode: '1',
  portion: 100,
  unit: 'g',
  nutrition: { calories: 42 },
};

function scan(food = {}) {
  let answer = (_: OutsideFood) => {};
  lookupBarcode.mockReturnValue(new Promise((resolve) => (answer = resolve)));
  const typed = new TypedFood(formOf(food));
  const off = new OffLink(typed, () => food);
  off.scanned('1');
  return {
    typed,
    off,
    arrive: () => (answer(product as never), vi.waitUntil(() => !off.refreshing)),
  };
}

test('what is scanned into an empty form fills it, and later sizes start from it', async () => {
  const { typed, arrive } = scan();
  await arrive();
  expect(typed.form).toMatchObject({ name: 'Cola', barcode: '1', values: { calories: '42' } });
  typed.typePortion('200');
  expect(typed.form.values.calories).toBe('84');
});

test('what is scanned for a food that has a name is its barcode, and no more', () => {
  lookupBarcode.mockClear();
  const { typed } = scan({ name: 'Koala' });
  expect(typed.form).toMatchObject({ name: 'Koala', barcode: '1', values: {} });
  expect(lookupBarcode).not.toHaveBeenCalled();
});

test.each([
  ['the barcode is another', ({ typed }: ReturnType<typeof scan>) => (typed.form.barcode = '2')],
  ['the form was left', ({ off }: ReturnType<typeof scan>) => off.end()],
])('an answer changes nothing once %s', async (_, happens) => {
  const scanned = scan();
  happens(scanned);
  await scanned.arrive();
  expect(scanned.typed.form).toMatchObject({ name: '', values: {} });
});
