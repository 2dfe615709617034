// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { draftKey, saveDraft } from '@/data/device/drafts';
import { formOf } from '@/domain/food-form';
import { formOfMeal } from '@/domain/meal-form';
import { TypedFood } from '../food/typed-food.svelte';
import { TypedMeal } from '../meal/typed-meal.svelte';
import { DraftKeeper } from './draft.svelte';

// The scanned product wins over a draft whose barcode differs or is empty. The keeper then moves
// to a key of its own for that barcode, finds nothing there and leaves the form as the record made
// it.
test.each([
  ['without a barcode', '', '4000000000006', 'Half typed', ''],
  ['with another one', '1', '4000000000006', 'Half typed', ''],
  ['with the same one', '4000000000006', '4000000000006', 'Half typed', 'Half typed'],
])('a draft %s beside a scanned product', (_, before, scanned, name, shown) => {
  const half = new TypedFood(formOf({ name, barcode: before }));
  saveDraft(draftKey('food'), half.forDraft);
  const record = { barcode: scanned };
  const typed = new TypedFood(formOf(record));
  // The record has no id, so the keeper starts at the key for a new food, where the half-typed
  // draft lies.
  const draft = new DraftKeeper('food', typed, { record });
  draft.restore();
  expect(typed.form).toMatchObject({ name: shown, barcode: scanned });
  expect(draft.restored).toBe(!!shown);
});

test('a half-typed recipe is not the meal that is begun next, and stays when that is discarded', () => {
  // Each call stands for opening the editor afresh: new fields and a new keeper, which share only
  // the stored drafts with earlier calls.
  const open = (isRecipe: boolean, name = '') => {
    const typed = new TypedMeal(formOfMeal({ name }, isRecipe));
    const draft = new DraftKeeper('meal', typed, {});
    draft.restore();
    return { typed, draft };
  };
  // No effect runs here, so `keep` is called by hand. It only schedules the write, and `keepNow`
  // flushes it so that the next `open` can find the draft.
  const begin = (isRecipe: boolean, name: string) => {
    const { typed, draft } = open(isRecipe);
    typed.form.name = name;
    draft.keep();
    draft.keepNow();
  };
  begin(true, 'Stew');
  expect(open(false).typed.form.name).toBe('');
  // Discarding clears only the key that this keeper has settled on, so the recipe's draft
  // survives, as the names below confirm.
  open(false).draft.discard();
  begin(false, 'Breakfast');
  const names = () => [true, false].map((isRecipe) => open(isRecipe).typed.form.name);
  expect(names()).toEqual(['Stew', 'Breakfast']);
  open(false).draft.discard();
  expect(names()).toEqual(['Stew', '']);
});
