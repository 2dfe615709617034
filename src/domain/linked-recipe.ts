import { cookedFrom, stated, type MealForm } from './meal-form';
import { mealWeight } from './meal-weight';
import type { MealDraft, Source } from './records';
import { storedMoment } from './time-of-day';

/** The number that a recipe has at the app that it came from; null where nothing leads back to it. */
export const sourceNumber = ({ source_app, source_external_id }: Source): string | null =>
  (source_app === 'panvelo' && /^recipe:(\d+)$/.exec(source_external_id ?? '')?.[1]) || null;

const millis = (time: string | undefined) => Date.parse(storedMoment(time) ?? '');

export const isNewer = (theirs: string | undefined, ours: string | undefined): boolean =>
  millis(theirs) > millis(ours);

/** The address, if it is one of a page: a script may be written as an address too. */
export const pageOf = (address: string | null | undefined): string | null =>
  address && URL.canParse(address) && /^https?:$/.test(new URL(address).protocol) ? address : null;

/**
 * What is typed, with the newest of the source over it. `recipe.nutrition` is that of the whole dish. Its
 * weight, which somebody may have put on the scales, holds for as long as its ingredients weigh the same.
 */
export const refreshed = (form: MealForm, recipe: MealDraft): MealForm => ({
  ...form,
  ...(mealWeight(recipe.items) !== mealWeight(form.items) && cookedFrom(recipe.items, form)),
  name: recipe.name || form.name,
  items: recipe.items,
  imgUrl: recipe.imgUrl || form.imgUrl,
  servings: recipe.servings ? String(recipe.servings) : form.servings,
  stated: stated(recipe.nutrition),
  source: { ...form.source, source_url: recipe.source_url || form.source.source_url },
});
