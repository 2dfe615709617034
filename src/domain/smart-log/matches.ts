import type { FoodDraft } from '../records';
import { foldSearchText } from '../search';
import { findSaid, saidOf, type Found } from '../words-said';

const wordsOf = (text: string) => text.split(/\s+/).filter(Boolean);
const plain = (text: string | null | undefined) => (text ?? '').toLowerCase();

/**
 * Returns what was found, the best matches first. `ranks` are compared one after the other, and equal
 * items keep their order.
 */
const ranked = <Item extends FoodDraft>(
  { whole, parts }: Found<Item>,
  ranks: ((item: Item) => number)[],
) =>
  [whole, parts].flatMap((items) =>
    items.sort((one, other) => {
      const differs = ranks.find((rank) => rank(one) !== rank(other));
      return differs ? differs(other) - differs(one) : 0;
    }),
  );

/** Returns how much these texts have of every word. */
const allSaidOf = (texts: string[], words: string[]) =>
  Math.min(...words.map((word) => Math.max(...texts.map((text) => saidOf(text, word)))));

/**
 * Returns foods that have every word in their name or brand: whole words first, and then those that
 * are eaten often.
 */
export function foodsSaid<Food extends FoodDraft>(
  foods: readonly Food[],
  said: string,
  language: string,
): Food[] {
  const query = plain(said).trim();
  const words = wordsOf(query);
  const found = findSaid(foods, words, language, ({ name, brand }) =>
    allSaidOf([plain(name), plain(brand)], words),
  );
  return ranked(found, [
    ({ usage_count }) => usage_count ?? 0,
    ({ name }) => Number(plain(name) === query),
    ({ name }) => -name.length,
  ]).slice(0, 8);
}

/** Returns saved meals or recipes that have every word in their name, whole words first. */
export function mealsSaid<Meal extends FoodDraft>(
  meals: readonly Meal[],
  said: string,
  language: string,
): Meal[] {
  const query = foldSearchText(said).trim();
  const words = wordsOf(query);
  if (!words.length) return [];
  const found = findSaid(meals, words, language, ({ name }) =>
    allSaidOf([foldSearchText(name)], words),
  );
  return ranked(found, [
    ({ name }) => Number(foldSearchText(name) === query),
    ({ name }) => -name.length,
  ]).slice(0, 5);
}
