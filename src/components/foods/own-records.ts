/*
 * Creates, copies and deletes records, and tells the person how it went. Creating and copying go
 * through `take`, which shows the outcome itself and reloads the library after the work is done.
 * Deleting goes through `remove`, which collects the errors and leaves the message to its callers,
 * because one record and several need different sentences.
 */
import { confirmDialog, showError, showSuccess } from '@/app/notices';
import type { Finder } from '@/components/food-search/finder.svelte';
import type { Found } from '@/components/food-search/tabs';
import { ZvApi } from '@/data/api';
import type { RowId, ServerId } from '@/domain/ids';
import type { MealDraft } from '@/domain/records';
import { translate, type TextKey } from '@/i18n';
import { nowIso } from '@/platform/clock';

/* These functions change the person's own catalogue. The menu of a row uses them, and so does the selection. */

async function take(
  { library }: Finder,
  work: () => Promise<unknown>,
  done: TextKey,
  failed?: TextKey,
) {
  try {
    await work();
    // Shown before the reload, so that the person doesn't wait for the lists to learn that it
    // worked.
    showSuccess(translate(done));
    await library.load();
  } catch (error) {
    // With `failed`, the error's message is put into that sentence. Without it, as for
    // `cloneMeal`, the message is shown alone.
    const { message } = error as Error;
    showError(failed ? translate(failed, { error: message }) : message);
  }
}

export const copyShared = (finder: Finder, { id }: Found) =>
  take(
    finder,
    () => finder.tab.copy(id as ServerId),
    'foods.toast.saved_to_catalog',
    'foods.toast.copy_failed',
  );

/**
 * Stores a food whichever tab is shown, unlike `copyShared`, which leaves the choice to the tab.
 */
export const keepFound = (finder: Finder, item: Found) =>
  take(
    finder,
    () => ZvApi.createFood(item),
    'foods.toast.saved_to_foods',
    'foods.toast.save_failed',
  );

/** Creates a copy of a meal, but without its source and how often it was used. */
export function cloneMeal(finder: Finder, meal: MealDraft) {
  // The fields are picked by name, so whatever else the meal carries, such as its id, is left
  // behind.
  const { name, notes, categories, items, imgUrl, nutrition } = meal;
  const { portion, unit, servings, is_recipe } = meal;
  const create = () =>
    ZvApi.createMeal({
      notes,
      categories,
      items,
      imgUrl,
      nutrition,
      portion,
      unit,
      servings,
      is_recipe,
      name: translate('foods.copy_of', { name }),
      created_at: nowIso(),
    });
  return take(finder, create, 'foods.toast.cloned');
}

/** Asks before something is deleted. Returns whether the person agreed. */
export const askToDelete = (title: string, message: string) =>
  confirmDialog({ title, message, confirmText: translate('common.delete'), dangerous: true });
export const askToDeleteAll = (ids: readonly RowId[]) =>
  askToDelete(
    translate('foods.delete.several_title', { count: ids.length }),
    translate('foods.delete.several_message'),
  );

/** Deletes records of the shown list. Returns the errors. */
async function remove({ library, tab }: Finder, ids: readonly RowId[]): Promise<Error[]> {
  const errors: Error[] = [];
  // Comes before the first request, so the list doesn't wait for the server.
  library.hide(tab, ids);
  // The records are deleted one after the other, and the `try` is inside the loop, so one failure
  // doesn't stop the rest.
  for (const id of ids)
    try {
      await tab.remove(id);
    } catch (error) {
      console.warn('[foods] delete failed for', id, (error as Error).message);
      errors.push(error as Error);
    }
  // Runs after failures too. It isn't awaited, so callers can report the result at once.
  void library.load();
  return errors;
}

export async function removeItem(finder: Finder, item: Found) {
  const agreed = await askToDelete(
    translate('foods.delete.title'),
    translate('foods.delete.message'),
  );
  if (agreed) await deleteItem(finder, item, translate('foods.toast.deleted'));
}

/** Deletes a record without asking. Returns whether it worked. */
export async function deleteItem(finder: Finder, { id }: Found, done: string): Promise<boolean> {
  // One id gives at most one error, so the first is the whole result. The caller has to pass a
  // record with an id, which the menu ensures with `isOwn`.
  const [error] = await remove(finder, [id!]);
  if (error) showError(error.message || translate('common.errors.delete_failed'));
  else showSuccess(done);
  return !error;
}

/**
 * Doesn't ask first, unlike `removeItem`.
 */
export async function removeItems(finder: Finder, ids: readonly RowId[]) {
  const { length: failed } = await remove(finder, ids);
  // With 5 ids and 2 errors, the message says 3 done of 5, and 2 failed.
  const total = ids.length;
  if (failed)
    showError(translate('foods.toast.some_deleted', { done: total - failed, total, failed }));
  else showSuccess(translate('foods.toast.deleted_items', { count: total }));
}
