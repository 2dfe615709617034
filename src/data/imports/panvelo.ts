/*
 * Imports recipes and pantry foods from an outside source into the person's own records. The
 * shared `job` asks for confirmation, loads the whole list, passes its records one by one to
 * `take`, and publishes progress and counts through a store. Each kind of import supplies only how
 * to list, compare and save. One bad record is counted and left out, while a failed listing or a
 * changed account ends the run.
 */
import { writable, type Readable } from 'svelte/store';
import { confirmDialog, showError, showSuccess } from '@/app/notices';
import type { ServerError } from '@/app/server/request';
import { onAccountChange } from '@/app/session';
import { ZvApi } from '@/data/api';
import {
  getPanveloRecipe,
  listPantry,
  listRecipes,
  pantryFood,
  type PantryItem,
} from '@/data/sources/panvelo';
import { mapPanveloRecipe, type PanveloRecipe } from '@/domain/food-sources/recipe-servers';
import { importedRecipe, ownCopyOf, renewed } from '@/domain/panvelo-import';
import type { Food, Meal } from '@/domain/records';
import { translate, type TextKey } from '@/i18n';
import { AccountChanged, accountCheck } from './job';

/**
 * Each listed record raises exactly one of these, so after a full run they add up to the length of
 * the list.
 */
export interface ImportCounts {
  imported: number;
  updated: number;
  skipped: number;
  /** Foods that the person has already, by their barcode. */
  collided: number;
}
export interface ImportState {
  isRunning: boolean;
  done: number;
  total: number;
  last: ImportCounts | null;
}

/** One kind of record to import. The import goes on when its screen is closed. */
interface Job<Listed, Own> {
  /** The key of its messages: the question, that there is nothing to import, and that it has failed. */
  texts: 'panvelo_import.recipes' | 'panvelo_import.pantry';
  list: (offset: number) => Promise<{ items: Listed[]; hasMore: boolean }>;
  own: () => Promise<readonly Own[]>;
  /** Imports one record and returns what happened to it. Throws if the record can't be imported. */
  take: (listed: Listed, own: readonly Own[]) => Promise<keyof ImportCounts>;
  explain?: (error: ServerError) => string | undefined;
}

/**
 * The limit is tested before each part, so with parts of 50 the loading stops after 20 of them.
 * `hasMore` is then still true, and the final message says so.
 */
const MOST = 1000;

/**
 * Loads the whole list in parts, and returns whether there is more. Each part begins where the last
 * one ended.
 */
async function listAll<Listed>(list: Job<Listed, unknown>['list'], check: () => void) {
  const items: Listed[] = [];
  let hasMore = true;
  while (hasMore && items.length < MOST) {
    check();
    // If the first part fails, there is nothing to import and the error goes on. After a later
    // failure, the parts already loaded are kept, and `hasMore` stays true from the part before.
    const part = await list(items.length).catch((error) => {
      if (!items.length) throw error;
      return null;
    });
    if (!part) break;
    items.push(...part.items);
    ({ hasMore } = part);
  }
  return { items, hasMore };
}

function job<Listed, Own>({ texts, ...work }: Job<Listed, Own>) {
  const idle: ImportState = { isRunning: false, done: 0, total: 0, last: null };
  const state = writable(idle);
  // Kept apart from the store, which an account change resets to idle while a run may still be
  // ending. This flag blocks a second start until then.
  let isRunning = false;
  onAccountChange(() => state.set(idle));

  async function run() {
    const check = accountCheck();
    const own = await work.own();
    const { items, hasMore } = await listAll(work.list, check);
    const counts: ImportCounts = { imported: 0, updated: 0, skipped: 0, collided: 0 };
    let reason = '';
    for (const [done, listed] of items.entries()) {
      // Stands outside the `try`, so that a changed account ends the run and isn't counted as a
      // skipped record.
      check();
      state.set({ isRunning: true, done, total: items.length, last: null });
      try {
        counts[await work.take(listed, own)] += 1;
      } catch (error) {
        counts.skipped += 1;
        // Keeps the first reason only, which is shown if no record could be imported.
        reason ||= (error as Error).message;
        console.warn('[Panvelo import] left out:', (error as Error).message);
      }
    }
    check();
    state.set({ ...idle, last: counts });
    // An empty list has to return here. Below, 0 skipped of 0 items would count as a complete
    // failure.
    if (!items.length) return showSuccess(translate(`${texts}.nothing`));
    const { imported, updated, skipped, collided } = counts;
    // Counts of zero drop out: with 3 imported and 1 skipped, the message has two parts, and
    // nothing about collisions.
    const message = [
      translate('panvelo_import.counts', { imported, updated }),
      collided && translate('panvelo_import.collided', { count: collided }),
      skipped && translate('panvelo_import.skipped', { count: skipped }),
      hasMore && translate('panvelo_import.more'),
    ]
      .filter(Boolean)
      .join(', ');
    if (skipped === items.length)
      showError(translate('panvelo_import.first_error', { message, error: reason }));
    else showSuccess(message);
  }

  async function start() {
    if (isRunning) return;
    // Set before the question is asked, so a second click while the dialog is open does nothing.
    isRunning = true;
    try {
      const isWanted = await confirmDialog({
        title: translate(`${texts}.title`),
        message: translate(`${texts}.message`),
        confirmText: translate('panvelo_import.action'),
      });
      if (!isWanted) return;
      state.set({ ...idle, isRunning: true });
      await run();
    } catch (error) {
      if (error instanceof AccountChanged) return;
      state.update(({ last }) => ({ ...idle, last }));
      const known = work.explain?.(error as ServerError);
      const failed = translate(`${texts}.failed`);
      showError(known ?? `${failed}: ${(error as Error).message}`);
    } finally {
      isRunning = false;
    }
  }
  return { state: state as Readable<ImportState>, start };
}

export const recipeImport = job<PanveloRecipe, Meal>({
  texts: 'panvelo_import.recipes',
  list: (offset) => listRecipes('', offset, 50),
  own: () => ZvApi.getRecipes(),
  async take({ id }, own) {
    const recipe = await getPanveloRecipe(id);
    // `run` catches this and counts the recipe as skipped.
    if (!recipe) throw new Error(translate('panvelo_import.recipes.one_failed', { id }));
    const record = importedRecipe(mapPanveloRecipe(recipe));
    const place = ownCopyOf(record, own);
    // Only a `known` copy is updated. Any other result creates a new recipe.
    if (!place || !('known' in place)) {
      await ZvApi.createMeal(record);
      return 'imported';
    }
    await ZvApi.updateMeal(place.known.id, renewed(place.known, record));
    return 'updated';
  },
});

const PANTRY_FAILURES: Record<number, TextKey> = {
  401: 'panvelo_import.pantry.token_rejected',
  403: 'panvelo_import.pantry.scope_missing',
  404: 'panvelo_import.pantry.too_old',
};

export const pantryImport = job<PantryItem, Food>({
  texts: 'panvelo_import.pantry',
  list: (offset) => listPantry('', offset, 50),
  own: () => ZvApi.getFoods(),
  async take(item, own) {
    const food = pantryFood(item);
    const place = ownCopyOf(food, own);
    // Another food of the person has this barcode, so nothing is written.
    if (place && 'sameBarcode' in place) return 'collided';
    if (!place) {
      await ZvApi.createFood(food);
      return 'imported';
    }
    await ZvApi.updateFood(place.known.id, renewed(place.known, food));
    return 'updated';
  },
  // Explains a failure to load the lists, since errors from `take` are caught earlier. A status
  // without its own text, such as 500, gets the general one. Without a status, `start` shows the
  // error's own message.
  explain: ({ status }) =>
    status
      ? translate(PANTRY_FAILURES[status] ?? 'panvelo_import.pantry.no_answer', { status })
      : undefined,
});
