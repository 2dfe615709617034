/*
 * Describes the online food and recipe sources that a search can ask, and brings their answers
 * into one common shape. Each entry of the list says when it is enabled, how it searches and which
 * key tells its results apart; some add marks, facts or a way to load the full record. Settings
 * and language are wrapped from stores, so the functions read the current value whenever they are
 * called. Full recipes go through one helper, which turns a failed or empty answer into an error
 * with translated text.
 */
import { fromStore, get } from 'svelte/store';
import { getServerUrl, isNative } from '@/app/runtime';
import { settings } from '@/app/settings';
import { offlineState } from '@/data/offline';
import { searchUsda } from '@/data/sources/food-data-central';
import { getMealieRecipe, mealieFood, mealiePicture, searchMealie } from '@/data/sources/mealie';
import { completeOff, offStatus, searchOff } from '@/data/sources/open-food-facts';
import { getPanveloRecipe, pantryFood, searchPantry, searchPanvelo } from '@/data/sources/panvelo';
import { originCode, originCountryName, originFlag } from '@/domain/food-sources/origin';
import { mapPanveloRecipe, mealieHit, panveloHit } from '@/domain/food-sources/recipe-servers';
import { locale, t, translate } from '@/i18n';
import { gradeColour, gradeIn, OFF_QUALITY, USDA_QUALITY } from './quality.svelte';
import type { OnlineSource, ResultMark } from './sources';
import { FOODS, RECIPES, type Found } from './tabs';

/**
 * Read through current, these follow the setting. A read inside a Svelte effect or derived value
 * also makes that run again when the setting changes.
 */
const offEnabled = fromStore(settings.offEnabled);
const usdaEnabled = fromStore(settings.usdaEnabled);
const mealieEnabled = fromStore(settings.mealieEnabled);
const panveloEnabled = fromStore(settings.panveloEnabled);
/** These are read while rows are drawn, so the texts change with the language. */
const text = fromStore(t);
const language = fromStore(locale);

/** Whether there is a server, because recipe servers are asked through it. A phone alone has none. */
const hasServer = () => !isNative || !!getServerUrl();

/**
 * In other languages than English the name comes from the region names built into the runtime.
 * English, or a tag that yields no code, uses originCountryName.
 */
function countryName(tag: Found['originTag']): string {
  const code = originCode(tag);
  if (!code || language.current === 'en') return originCountryName(tag);
  return new Intl.DisplayNames(language.current, { type: 'region' }).of(code) ?? code;
}

function offMarks(item: Found): ResultMark[] {
  const { originTag, completeness } = item;
  const flag = originFlag(originTag);
  const country = countryName(originTag);
  const say = text.current;
  const origin = {
    text: flag,
    title: say('foods.marks.made_in', { country }),
    label: say('foods.marks.origin', { country }),
  };
  // A completeness of 0.456 becomes 46. A missing one counts as 0 here, but its dot is left out
  // below, so it is never shown as 0 percent.
  const percent = Math.round((completeness ?? 0) * 100);
  const dot = {
    colour: gradeColour(OFF_QUALITY, item),
    title: say('foods.marks.off_completeness', { percent }),
    label: say('foods.marks.completeness', { percent }),
  };
  return [...(flag ? [origin] : []), ...(typeof completeness === 'number' ? [dot] : [])];
}

/**
 * The keys are the same as those of the grades in USDA_QUALITY. A data type that isn't listed gets
 * a question mark.
 */
const LETTERS: Record<string, string> = {
  Foundation: 'F',
  'SR Legacy': 'L',
  'Survey (FNDDS)': 'S',
  Branded: 'B',
  Experimental: 'X',
};
function usdaMarks(item: Found): ResultMark[] {
  const { dataType } = item;
  if (!dataType) return [];
  // A data type without a grade is shown by its raw name, in the colour that gradeColour falls
  // back on.
  const grade = gradeIn(USDA_QUALITY, item);
  const type = grade ? text.current(grade.label) : dataType;
  return [
    {
      text: LETTERS[dataType] ?? '?',
      colour: gradeColour(USDA_QUALITY, item),
      title: `USDA ${type}`,
      label: text.current('foods.marks.usda_type', { type }),
    },
  ];
}

/** Returns the whole recipe of a result. Its error says why there is none, in the person's language. */
async function recipeFrom(app: string, recipe: Promise<Found | null>): Promise<Found> {
  // The new error keeps the first one as its cause. The connection is looked up only after the
  // failure, so the text fits the state at that moment.
  const found = await recipe.catch((cause: Error) => {
    const isOnline = get(offlineState).online;
    const why = isOnline
      ? translate('foods.import_failed', { app })
      : translate('foods.offline.import');
    throw new Error(why, { cause });
  });
  // A null answer is no rejection, so it gets past the catch above and needs an error of its own.
  if (!found) throw new Error(translate('foods.recipe_not_loaded', { app }));
  return found;
}

const PANVELO = {
  label: 'Panvelo',
  badge: 'Panvelo',
  colour: 'var(--accent-2)',
  isImport: true,
  // Both Panvelo entries spread this object, so one setting switches the pantry and the recipes
  // together.
  isEnabled: () => panveloEnabled.current && hasServer(),
};

/** The food databases of the world, and the recipe servers that people run at home. */
export const ONLINE_SOURCES: readonly OnlineSource[] = [
  {
    key: 'off',
    tabs: [FOODS],
    label: 'OFF',
    badge: 'OFF',
    colour: 'var(--carbs)',
    icon: 'public',
    isOpen: true,
    isEnabled: () => offEnabled.current,
    search: searchOff,
    // Results leaves out an item of a later page if its key is already loaded. An empty barcode
    // also falls through to the name.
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
    // Only the items are mapped. The other fields of the answer, such as totalHits and hasMore,
    // are passed on because Results needs them for paging.
    async search(...asked) {
      const { items, ...page } = await searchMealie(...asked);
      return { ...page, items: items.map((one) => mealieHit(one, mealiePicture(one.id))) };
    },
    keyOf: ({ source_external_id, name }) => source_external_id || name,
    facts: ({ categories = [] }) => [categories.join(', ')],
    // The && hands a null recipe on unmapped, so that recipeFrom can report it before mealieFood
    // would have to deal with it.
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
    keyOf: ({ source_external_id }) => source_external_id,
    // A count that is 0 or absent gives an empty text instead of a phrase about 0 servings.
    facts: ({ servings: count }) => [count ? text.current('foods.n_servings', { count }) : ''],
    complete: ({ source_external_id: id }) =>
      recipeFrom(
        'Panvelo',
        getPanveloRecipe(id!).then((recipe) => recipe && mapPanveloRecipe(recipe)),
      ),
  },
];
