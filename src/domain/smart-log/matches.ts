import type { FoodDraft } from '../records';
import { foldSearchText } from '../search';
import { isCalled } from '../word-endings';

const wordsOf = (text: string) => text.split(/\s+/).filter(Boolean);
const plain = (text: string | null | undefined) => (text ?? '').toLowerCase();

/**
 * Sorts the best matches first. `ranks` are compared one after the other, and equal items keep
 * their order.
 */
const ranked = <Item extends FoodDraft>(items: Item[], ranks: ((item: Item) => number)[]) =>
  items.sort((one, other) => {
    const differs = ranks.find((rank) => rank(one) !== rank(other));
    return differs ? differs(other) - differs(one) : 0;
  });

/** Returns the records that fit, or else those whose name has the words with other endings. */
function foundOrInflected<Item extends FoodDraft>(
  items: readonly Item[],
  fits: (item: Item) => boolean,
  words: string[],
  language: string,
): Item[] {
  const found = items.filter(fits);
  return found.length ? found : items.filter((item) => isCalled(item, words, language));
}

/**
 * Returns foods that have every word in their name or brand, those that are eaten often first. Only
 * if none has them as they were said, their endings may differ, as in "two eggs".
 */
export function foodsSaid<Food extends FoodDraft>(
  foods: readonly Food[],
  said: string,
  language: string,
): Food[] {
  const query = plain(said).trim();
  const words = wordsOf(query);
  const fits = ({ name, brand }: Food) =>
    words.every((word) => plain(name).includes(word) || plain(brand).includes(word));
  return ranked(foundOrInflected(foods, fits, words, language), [
    ({ usage_count }) => usage_count ?? 0,
    ({ name }) => Number(plain(name) === query),
    ({ name }) => -name.length,
  ]).slice(0, 8);
}

/** Returns saved meals or recipes that have every word in their name, or else with another ending. */
export function mealsSaid<Meal extends FoodDraft>(
  meals: readonly Meal[],
  said: string,
  language: string,
): Meal[] {
  const query = foldSearchText(said).trim();
  const words = wordsOf(query);
  if (!words.length) return [];
  const fits = ({ name }: Meal) => words.every((word) => foldSearchText(name).includes(word));
  return ranked(foundOrInflected(meals, fits, words, language), [
    ({ name }) => Number(foldSearchText(name) === query),
    ({ name }) => -name.length,
  ]).slice(0, 5);
}
