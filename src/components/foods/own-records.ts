import { confirmDialog, showError, showSuccess } from '@/app/notices';
import type { Finder } from '@/components/food-search/finder.svelte';
import type { Found } from '@/components/food-search/tabs';
import { ZvApi } from '@/data/api';
import type { RowId, ServerId } from '@/domain/ids';
import type { MealDraft } from '@/domain/records';
import { translate } from '@/i18n';
import { nowIso } from '@/platform/clock';

/* What changes the person's own catalogue, from the menu of a row and from a selection. */

async function take({ library }: Finder, work: () => Promise<unknown>, done: string, failed = '') {
  try {
    await work();
    showSuccess(done);
    await library.load();
  } catch (error) {
    showError(failed + (error as Error).message);
  }
}

export const copyShared = (finder: Finder, { id }: Found) =>
  take(
    finder,
    () => finder.tab.copy(id as ServerId),
    'Saved to your catalog',
    'Could not copy item: ',
  );

export const keepFound = (finder: Finder, item: Found) =>
  take(finder, () => ZvApi.createFood(item), 'Saved to My Foods', 'Could not save: ');

/** A record of its own: what tells where the first one came from, and how often it was eaten, stays there. */
export function clone(finder: Finder, meal: MealDraft) {
  const { name, notes, categories, items, imgUrl, nutrition } = meal;
  const { portion, unit, servings, is_recipe } = meal;
  const create = () =>
    ZvApi.createMeal({
      ...{ notes, categories, items, imgUrl, nutrition, portion, unit, servings, is_recipe },
      name: `Copy of ${name}`,
      created_at: nowIso(),
    });
  return take(finder, create, translate('foods.toast.cloned'));
}

const several = (count: number) => `${count} item${count === 1 ? '' : 's'}`;

/** Answers whether the person agreed. */
export const askToDelete = (title: string, message: string) =>
  confirmDialog({ title, message, confirmText: translate('common.delete'), dangerous: true });
export const askToDeleteAll = (ids: readonly RowId[]) =>
  askToDelete(
    `Delete ${several(ids.length)}?`,
    "Diary entries that reference these will keep their nutrition snapshot but lose the link to the source. This can't be undone.",
  );

/** Answers what went wrong. */
async function remove({ library, tab }: Finder, ids: readonly RowId[]): Promise<Error[]> {
  const errors: Error[] = [];
  library.hide(tab, ids);
  for (const id of ids)
    try {
      await tab.remove(id);
    } catch (error) {
      console.warn('[foods] delete failed for', id, (error as Error).message);
      errors.push(error as Error);
    }
  void library.load();
  return errors;
}

export async function removeItem(finder: Finder, item: Found) {
  if (await askToDelete('Delete item?', 'This will permanently delete this item.'))
    await deleteItem(finder, item, translate('foods.toast.deleted'));
}

/** Answers whether it is gone; the person has agreed. */
export async function deleteItem(finder: Finder, { id }: Found, done: string): Promise<boolean> {
  const [error] = await remove(finder, [id!]);
  if (error) showError(error.message || translate('common.errors.delete_failed'));
  else showSuccess(done);
  return !error;
}

export async function removeItems(finder: Finder, ids: readonly RowId[]) {
  const { length: failed } = await remove(finder, ids);
  if (failed) showError(`Deleted ${ids.length - failed} of ${ids.length}; ${failed} failed`);
  else showSuccess(`Deleted ${several(ids.length)}`);
}
