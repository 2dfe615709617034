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
import { mapPanveloRecipe, type PanveloRecipe } from '@/domain/outside/recipe-servers';
import { importedRecipe, placeOf, renewed } from '@/domain/panvelo-import';
import type { Food, Meal } from '@/domain/records';
import { AccountChanged, accountCheck } from './job';

export interface ImportCounts {
  imported: number;
  updated: number;
  skipped: number;
  /** In the library already, by their barcode. */
  collided: number;
}
export interface ImportState {
  isRunning: boolean;
  done: number;
  total: number;
  last: ImportCounts | null;
}

/** What may be taken over, and how. It runs on when its screen is left. */
interface Job<Listed, Kept> {
  question: [title: string, message: string];
  nothing: string;
  failed: string;
  list: (offset: number) => Promise<{ items: Listed[]; hasMore: boolean }>;
  own: () => Promise<readonly Kept[]>;
  /** Answers what became of one; throws why it was left out. */
  take: (listed: Listed, own: readonly Kept[]) => Promise<keyof ImportCounts>;
  explain?: (error: ServerError) => string | undefined;
}

const MOST = 1000;

/** All that there is, and whether there is more. The next part begins where the last one ended. */
async function listAll<Listed>(list: Job<Listed, unknown>['list'], check: () => void) {
  const items: Listed[] = [];
  let hasMore = true;
  while (hasMore && items.length < MOST) {
    check();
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

function job<Listed, Kept>({ question, nothing, failed, ...work }: Job<Listed, Kept>) {
  const idle: ImportState = { isRunning: false, done: 0, total: 0, last: null };
  const state = writable(idle);
  let isRunning = false;
  onAccountChange(() => state.set(idle));

  async function run() {
    const check = accountCheck();
    const own = await work.own();
    const { items, hasMore } = await listAll(work.list, check);
    const counts: ImportCounts = { imported: 0, updated: 0, skipped: 0, collided: 0 };
    let reason = '';
    for (const [done, listed] of items.entries()) {
      check();
      state.set({ isRunning: true, done, total: items.length, last: null });
      try {
        counts[await work.take(listed, own)] += 1;
      } catch (error) {
        counts.skipped += 1;
        reason ||= (error as Error).message;
        console.warn('[Panvelo import] left out:', (error as Error).message);
      }
    }
    check();
    state.set({ ...idle, last: counts });
    if (!items.length) return showSuccess(nothing);
    const { imported, updated, skipped, collided } = counts;
    const message = [
      `Imported ${imported}, updated ${updated}`,
      collided && `${collided} already in your library (matched by barcode)`,
      skipped && `${skipped} skipped`,
      hasMore && 'there is more: run it again later',
    ]
      .filter(Boolean)
      .join(', ');
    if (skipped === items.length) showError(`${message}. First error: ${reason}`);
    else showSuccess(message);
  }

  async function start() {
    if (isRunning) return;
    isRunning = true;
    try {
      const [title, message] = question;
      if (!(await confirmDialog({ title, message, confirmText: 'Import' }))) return;
      state.set({ ...idle, isRunning: true });
      await run();
    } catch (error) {
      if (error instanceof AccountChanged) return;
      state.update(({ last }) => ({ ...idle, last }));
      const known = work.explain?.(error as ServerError);
      showError(known ?? `${failed}: ${(error as Error).message}`);
    } finally {
      isRunning = false;
    }
  }
  return { state: state as Readable<ImportState>, start };
}

export const recipeImport = job<PanveloRecipe, Meal>({
  question: [
    'Import every recipe from Panvelo?',
    'Re-runs update existing imports in place. Any recipe you have edited on ZV will still be updated with the Panvelo copy.',
  ],
  nothing: 'No Panvelo recipes found to import',
  failed: 'Panvelo bulk import failed',
  list: (offset) => listRecipes('', offset, 50),
  own: () => ZvApi.getRecipes(),
  async take({ id }, own) {
    const recipe = await getPanveloRecipe(id);
    if (!recipe) throw new Error(`Recipe ${id} could not be fetched from Panvelo`);
    const record = importedRecipe(mapPanveloRecipe(recipe));
    const place = placeOf(record, own);
    if (!place || !('known' in place)) {
      await ZvApi.createMeal(record);
      return 'imported';
    }
    await ZvApi.updateMeal(place.known.id, renewed(place.known, record));
    return 'updated';
  },
});

const PANTRY_FAILURES: Record<number, string> = {
  401: 'Panvelo token was rejected. Re-mint it and paste the new value.',
  403: 'Panvelo token is missing the read:pantry scope. Mint a new token on Panvelo, tick read:pantry, and paste it here.',
  404: 'This Panvelo server is on an older version that does not expose /api/v1/pantry. Update Panvelo, then retry.',
};

export const pantryImport = job<PantryItem, Food>({
  question: [
    'Import Panvelo pantry items?',
    "Standalone items and variants come across. Generic parents (like 'Flour' with a Bread-flour variant) are skipped: their children carry the real nutrition. Safe to re-run.",
  ],
  nothing: 'No importable Panvelo pantry items found',
  failed: 'Panvelo pantry import failed',
  list: (offset) => listPantry('', offset, 50),
  own: () => ZvApi.getFoods(),
  async take(item, own) {
    const food = pantryFood(item);
    const place = placeOf(food, own);
    if (place && 'sameBarcode' in place) return 'collided';
    if (!place) {
      await ZvApi.createFood(food);
      return 'imported';
    }
    await ZvApi.updateFood(place.known.id, renewed(place.known, food));
    return 'updated';
  },
  explain: ({ status }) => PANTRY_FAILURES[status ?? 0],
});
