import type { FoodDraft } from '../records';
import { foldSearchText } from '../search';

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

/**
 * Returns foods that have every word in their name or brand, spelled exactly, those that are eaten
 * often first.
 */
export function foodsSaid<Food extends FoodDraft>(foods: readonly Food[], said: string): Food[] {
  const query = plain(said).trim();
  const words = wordsOf(query);
  const found = foods.filter(({ name, brand }) =>
    words.every((word) => plain(name).includes(word) || plain(brand).includes(word)),
  );
  return ranked(found, [
    ({ usage_count }) => usage_count ?? 0,
    ({ name }) => Number(plain(name) === query),
    ({ name }) => -name.length,
  ]).slice(0, 8);
}

/** Returns saved meals or recipes that have every word in their name. */
export function mealsSaid<Meal extends FoodDraft>(meals: readonly Meal[], said: string): Meal[] {
  const query = foldSearchText(said).trim();
  const words = wordsOf(query);
  if (!words.length) return [];
  const found = meals.filter(({ name }) =>
    words.every((word) => foldSearchText(name).includes(word)),
  );
  return ranked(found, [
    ({ name }) => Number(foldSearchText(name) === query),
    ({ name }) => -name.length,
  ]).slice(0, 5);
}
