/*
 * Builds the list of outside sources for the food search: two food databases and three searches on
 * recipe servers. A search calls an entry with its text and paging arguments, and the entry
 * returns items already mapped to the common record, along with the paging fields. Whether an
 * entry takes part is decided at each call of isEnabled from the wrapped settings and, for recipe
 * servers, from the presence of a server. Loading a whole recipe is a second step after the
 * search, and its failures come out as errors with readable text.
 */
import { fromStore, get } from 'svelte/store';
import { getServerUrl, isNative } from '@/app/runtime';
import { settings } from '@/app/settings';
import { offlineState } from '@/data/offline';
import { searchUsda } from '@/data/sources/food-data-central';
import { getMealieRecipe, mealieFood, mealiePicture, searchMealie } from '@/data/sources/mealie';
import { completeOff, offStatus, searchOff } from '@/data/sources/open-food-facts';
import { getPanveloRecipe, pantryFood, searchPantry, searchPanvelo } from '@/data/sources/panvelo';
import { originCountryName, originFlag } from '@/domain/outside/origin';
import { mapPanveloRecipe, mealieHit, panveloHit } from '@/domain/outside/recipe-servers';
import { translate } from '@/i18n';
import { gradeColour, OFF_QUALITY, USDA_QUALITY } from './quality.svelte';
import type { Elsewhere, Mark } from './sources';
import { FOODS, RECIPES, type Found } from './tabs';

/**
 * Wrapping the stores once lets isEnabled read a setting synchronously, without subscribing and
 * unsubscribing by hand.
 */
const offEnabled = fromStore(settings.offEnabled);
const usdaEnabled = fromStore(settings.usdaEnabled);
const mealieEnabled = fromStore(settings.mealieEnabled);
const panveloEnabled = fromStore(settings.panveloEnabled);
/** Recipe servers are asked by our own, which a phone alone doesn't have. */
const hasServer = () => !isNative || !!getServerUrl();

/**
 * The flag and the completeness dot are independent: a result can have both, one or neither.
 */
function offMarks(item: Found): Mark[] {
  const { originTag, completeness } = item;
  const flag = originFlag(originTag);
  const country = originCountryName(originTag);
  const origin = { text: flag, title: `Made in ${country}`, label: `Origin: ${country}` };
  // Rounded to whole percents, so 0.704 is shown as 70%. The 0 for a missing value only keeps the
  // sum valid, because the dot is then dropped.
  const percent = Math.round((completeness ?? 0) * 100);
  const dot = {
    colour: gradeColour(OFF_QUALITY, item),
    title: `OFF data completeness: ${percent}%`,
    label: `Data completeness ${percent}%`,
  };
  return [...(flag ? [origin] : []), ...(typeof completeness === 'number' ? [dot] : [])];
}

/**
 * These are looked up by the exact dataType of a record, including the brackets in the survey's
 * name. Anything else is shown as a question mark.
 */
const LETTERS: Record<string, string> = {
  Foundation: 'F',
  'SR Legacy': 'L',
  'Survey (FNDDS)': 'S',
  Branded: 'B',
  Experimental: 'X',
};
const usdaMarks = (item: Found): Mark[] =>
  item.dataType
    ? [
        {
          text: LETTERS[item.dataType] ?? '?',
          colour: gradeColour(USDA_QUALITY, item),
          title: `USDA ${item.dataType}`,
          label: `USDA data type ${item.dataType}`,
        },
      ]
    : [];

/** The whole recipe of a result, or in words why there is none. */
async function recipeFrom(app: string, recipe: Promise<Found | null>): Promise<Found> {
  // Catching here, not around the whole function, keeps the error for an empty answer below from
  // being reworded as a failed import.
  const found = await recipe.catch((cause: Error) => {
    const isOnline = get(offlineState).online;
    const text = isOnline ? `Failed to import from ${app}` : translate('foods.offline.import');
    throw new Error(text, { cause });
  });
  // Reached when the request succeeded but brought no recipe.
  if (!found) throw new Error(`Could not load recipe from ${app}`);
  return found;
}

const PANVELO = {
  label: 'Panvelo',
  badge: 'Panvelo',
  colour: 'var(--accent-2)',
  isImport: true,
  // Two conditions must hold: the setting is on, and there is a server to pass the request on. In
  // a browser the second is always true.
  isEnabled: () => panveloEnabled.current && hasServer(),
};

/** The food databases of the world, and the recipe servers that people run at home. */
export const OUTSIDE: readonly Elsewhere[] = [
  {
    key: 'off',
    tabs: [FOODS],
    label: 'OFF',
    badge: 'OFF',
    colour: 'var(--carbs)',
    icon: 'public',
    isEnabled: () => offEnabled.current,
    search: searchOff,
    // The operator is || and not ??, so that an empty barcode counts as none. Otherwise all such
    // foods would share one key.
    keyOf: ({ barcode, name }) => barcode || name,
    marks: offMarks,
    quality: OFF_QUALITY,
    complete: completeOff,
    hasValues: (item) => offStatus(item) === 'ok',
  },
  {
    key: 'usda',
    tabs: [FOODS],
    label: 'USDA',
    badge: 'USDA',
    colour: 'var(--fat)',
    icon: 'science',
    isEnabled: () => usdaEnabled.current,
    search: searchUsda,
    keyOf: ({ barcode, name }) => barcode || name,
    marks: usdaMarks,
    quality: USDA_QUALITY,
  },
  {
    key: 'mealie',
    tabs: [FOODS],
    label: 'foods.sources.mealie',
    badge: 'foods.sources.mealie',
    colour: 'color-mix(in srgb, var(--protein), var(--fat))',
    icon: 'menu_book',
    isImport: true,
    isEnabled: () => mealieEnabled.current && hasServer(),
    alone: { size: 10, last: true },
    // The arguments go on untouched, and the picture's address is worked out from each item's id
    // before the item is mapped.
    async search(...asked) {
      const { items, ...page } = await searchMealie(...asked);
      return { ...page, items: items.map((one) => mealieHit(one, mealiePicture(one.id))) };
    },
    keyOf: ({ source_external_id, name }) => source_external_id || name,
    // Without categories the result is a list with one empty text, not an empty list.
    facts: ({ categories = [] }) => [categories.join(', ')],
    complete: ({ source_external_id: slug }) =>
      recipeFrom(
        'Mealie',
        getMealieRecipe(slug!).then((recipe) => recipe && mealieFood(recipe)),
      ),
  },
  {
    key: 'pvpantry',
    tabs: [FOODS],
    ...PANVELO,
    icon: 'kitchen',
    alone: { size: 50, last: true },
    // Splits off the items to map them and keeps the rest of the answer as it came.
    async search(...asked) {
      const { items, ...page } = await searchPantry(...asked);
      return { ...page, items: items.map(pantryFood) };
    },
    keyOf: ({ source_external_id, name }) => source_external_id || name,
  },
  {
    key: 'panvelo',
    tabs: [RECIPES],
    ...PANVELO,
    icon: 'menu_book',
    alone: { size: 25, last: true },
    async search(...asked) {
      const { items, ...page } = await searchPanvelo(...asked);
      return { ...page, items: items.map(panveloHit) };
    },
    // There is no fallback on the name here, so two recipes with the same name but different ids
    // both stay in the list.
    keyOf: ({ source_external_id }) => source_external_id,
    // 1 gives "1 serving" and 4 gives "4 servings"; 0 or a missing number gives an empty text.
    facts: ({ servings }) => [servings ? `${servings} serving${servings === 1 ? '' : 's'}` : ''],
    // The mapping runs inside the promise that recipeFrom receives, so an error thrown while
    // mapping is reported as a failed import too.
    complete: ({ source_external_id: id }) =>
      recipeFrom(
        'Panvelo',
        getPanveloRecipe(id!).then((recipe) => recipe && mapPanveloRecipe(recipe)),
      ),
  },
];
