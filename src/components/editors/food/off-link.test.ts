// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { settings } from '@/app/settings';
import { formOf } from '@/domain/food-form';
import type { FoundFood } from '@/domain/food-sources/found-food';
import { OffLink } from './off-link.svelte';
import { TypedFood } from './typed-food.svelte';

/**
 * Calls of vi.mock are moved above the imports, so the function they use has to be hoisted too.
 */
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

/**
 * Scans barcode '1' into a form made from the given food and leaves the lookup open, so that a
 * test can act before the answer comes.
 */
function scan(food = {}) {
  let answer = (_: FoundFood) => {};
  lookupBarcode.mockReturnValue(new Promise((resolve) => (answer = resolve)));
  const typed = new TypedFood(formOf(food));
  const off = new OffLink(typed, () => food);
  off.scanned('1');
  return {
    typed,
    off,
    // The refresh has run up to its lookup when scan returns, so refreshing is already true for a
    // form that was empty. It turns false even if the answer is dropped.
    arrive: () => (answer(product as never), vi.waitUntil(() => !off.refreshing)),
  };
}

test('a scanned product fills an empty form, and other serving sizes are calculated from it', async () => {
  const { typed, arrive } = scan();
  await arrive();
  expect(typed.form).toMatchObject({ name: 'Cola', barcode: '1', values: { calories: '42' } });
  // The product has 42 kcal per 100 g, so a portion of 200 gives 84.
  typed.typePortion('200');
  expect(typed.form.values.calories).toBe('84');
});

test('ids of other databases don’t count as barcodes, and a service that is off is not asked', () => {
  lookupBarcode.mockClear();
  const { off } = scan({ barcode: 'fdcId_171688' });
  off.scanned('fdcId_171688');
  expect(off.barcode).toBe('');
  settings.offEnabled.set(false);
  off.scanned('4000000000006');
  expect(off.barcode).toBe('');
  // Switching it on again brings the barcode back without a new scan, and later tests need the
  // setting on. The one lookup counted is that for '1' inside scan.
  settings.offEnabled.set(true);
  expect([off.barcode, lookupBarcode.mock.calls.length]).toEqual(['4000000000006', 1]);
});

test('for a food that has a name, only the barcode of a scanned product is taken', () => {
  lookupBarcode.mockClear();
  // A name alone makes the form count as filled, so no refresh starts.
  const { typed } = scan({ name: 'Koala' });
  expect(typed.form).toMatchObject({ name: 'Koala', barcode: '1', values: {} });
  expect(lookupBarcode).not.toHaveBeenCalled();
});

test.each([
  ['the barcode is another', ({ typed }: ReturnType<typeof scan>) => (typed.form.barcode = '2')],
  ['the form was left', ({ off }: ReturnType<typeof scan>) => off.end()],
])('a late answer about a product changes nothing once %s', async (_, happens) => {
  const scanned = scan();
  // This happens while the lookup is still open. Either change makes the check after the answer
  // fail before anything is merged.
  happens(scanned);
  await scanned.arrive();
  expect(scanned.typed.form).toMatchObject({ name: '', values: {} });
});
