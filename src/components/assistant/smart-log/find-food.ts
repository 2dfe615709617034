import { get } from 'svelte/store';
import { settings } from '@/app/settings';
import type { Found } from '@/components/food-search/tabs';
import { completeOff, offNutritionInfo, offStatus } from '@/data/sources/open-food-facts';
import { isPartialOffInfo } from '@/domain/food-sources/off-refresh';
import type { Food } from '@/domain/records';
import type { ParsedItem } from '@/domain/smart-log/answer';
import { foodsSaid } from '@/domain/smart-log/matches';
import { plainlyFirst } from '@/domain/words-said';
import { locale } from '@/i18n';
import type { Shelves } from './shelves';

export const hasValues = (food: Found) => offStatus(food) === 'ok';

/**
 * Returns the food with its values. Search results are incomplete, so their whole record may have
 * to be loaded.
 */
export const withValues = async (food: Found): Promise<Found> =>
  !hasValues(food) && isPartialOffInfo(offNutritionInfo(food.barcode)) ? completeOff(food) : food;

/** Searches the person's own foods, then Open Food Facts. There the first food with values is preferred. */
export async function findFood({ name }: ParsedItem, shelves: Shelves): Promise<readonly Found[]> {
  let failure: Error | undefined;
  const foods = await shelves.foods().catch((error: Error): Food[] => {
    failure = error;
    console.warn('[quick-log] local food search failed:', error.message);
    return [];
  });
  const own = foodsSaid(foods, name, get(locale));
  if (own.length) return own;
  const isAsked = settings.offEnabled.get();
  const found = isAsked ? (await shelves.outside(name.toLowerCase())).items : [];
  const hits = plainlyFirst(found, name, get(locale)).slice(0, 5);
  const best = hits.find(hasValues) ?? hits[0];
  // If the person's own foods couldn't be loaded, the food may be one of them.
  if (!best && failure) throw failure;
  return best ? [await withValues(best), ...hits.filter((hit) => hit !== best)] : [];
}
