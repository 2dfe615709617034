import { cookedFrom, type MealForm, statedNutrition } from './meal-form';
import { mealWeight } from './meal-weight';
import { parseUrl } from './parse-url';
import type { MealDraft, Source } from './records';
import { storedMoment } from './time-of-day';

/** Returns the recipe's id in the app that it was imported from, or null. */
export const sourceNumber = ({ source_app, source_external_id }: Source): string | null =>
  (source_app === 'panvelo' && /^recipe:(\d+)$/.exec(source_external_id ?? '')?.[1]) || null;

const millis = (time: string | undefined) => Date.parse(storedMoment(time) ?? '');

export const isNewer = (theirs: string | undefined, ours: string | undefined): boolean =>
  millis(theirs) > millis(ours);

/** Returns the address if it belongs to a web page, because an address can also be a script. */
export const webPageOf = (address: string | null | undefined): string | null =>
  address && /^https?:$/.test(parseUrl(address)?.protocol ?? '') ? address : null;

/**
 * Updates a recipe that is being edited with the newest version from its source. `recipe.nutrition`
 * is that of the whole dish. Its weight stays if the ingredients weigh the same as before, because
 * somebody may have weighed the dish.
 */
export const updatedFromSource = (form: MealForm, recipe: MealDraft): MealForm => ({
  ...form,
  ...(mealWeight(recipe.items) !== mealWeight(form.items) && cookedFrom(recipe.items, form)),
  name: recipe.name || form.name,
  items: recipe.items,
  imgUrl: recipe.imgUrl || form.imgUrl,
  servings: recipe.servings ? String(recipe.servings) : form.servings,
  stated: statedNutrition(recipe.nutrition),
  source: { ...form.source, source_url: recipe.source_url || form.source.source_url },
});
