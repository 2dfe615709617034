// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { draftKey, saveDraft } from '@/data/device/drafts';
import { formOf } from '@/domain/food-form';
import { TypedFood } from '../food/typed-food.svelte';
import { DraftKeeper } from './draft.svelte';

test.each([
  ['without a barcode', '', '4000000000006', 'Half typed', ''],
  ['with another one', '1', '4000000000006', 'Half typed', ''],
  ['with the same one', '4000000000006', '4000000000006', 'Half typed', 'Half typed'],
])('a draft %s beside a scanned product', (_, before, scanned, name, shown) => {
  const half = new TypedFood(formOf({ name, barcode: before }));
  saveDraft(draftKey('food'), half.forDraft);
  const record = { barcode: scanned };
  const typed = new TypedFood(formOf(record));
  const draft = new DraftKeeper('food', typed, { record });
  draft.restore();
  expect(typed.form).toMatchObject({ name: shown, barcode: scanned });
  expect(draft.restored).toBe(!!shown);
});
