import { portionOf } from '../amount';
import type { FoodDraft } from '../records';
import { foldSearchText } from '../search';
import { isSameWord } from '../word-endings';
import { findSaid, plainlyFirst, saidOf, WHOLE } from '../words-said';

const plain = (text: unknown) =>
  String(text ?? '')
    .trim()
    .toLowerCase();

/**
 * Returns the words of a text in alphabetical order, so that their order and any signs between them
 * don't matter.
 */
const words = (text: string) =>
  plain(text)
    .split(/[\s,;:()"“”·–—-]+/)
    .filter(Boolean)
    .sort()
    .join(' ');

/** Returns the names that a food can be asked for by, from the shortest to the most exact. */
function namesOf({ name, brand, portion, unit }: FoodDraft): string[] {
  const full = [name, brand].filter(Boolean).join(' ');
  return [name, full, `${full} ${portionOf({ portion, unit })} ${unit || 'g'}`];
}

/** Leaves out foods that look the same to a person. */
export const distinctFoods = <Food extends FoodDraft>(foods: readonly Food[]): Food[] =>
  [
    ...new Map(foods.toReversed().map((food) => [words(namesOf(food).at(-1)!), food])).values(),
  ].reverse();

/** Returns the foods with this name. If there are none, the name may include a brand or a portion. */
export function foodsNamed<Food extends FoodDraft>(foods: readonly Food[], said: string): Food[] {
  const same = foods.filter(({ name }) => plain(name) === plain(said));
  if (same.length) return same;
  return distinctFoods(
    foods.filter((food) => namesOf(food).some((name) => words(name) === words(said))),
  );
}

/** Returns a text in which "7up" is "7 Up", and "M&Ms" are "M&M’s". */
const unsigned = (text: string) => foldSearchText(text).replace(/[\s\p{P}]+/gu, '');

/** Finds the foods whose name contains this: first what plainly is meant, then whole words. */
export function foodsContaining<Food extends FoodDraft>(
  foods: readonly Food[],
  said: string,
  language: string,
): Food[] {
  const words = plain(said).split(/\s+/);
  const { whole, parts } = findSaid(foods, words, language, ({ name }) =>
    saidOf(plain(name), plain(said)),
  );
  const found = [...whole, ...parts];
  if (found.length) return plainlyFirst(found, said, language);
  // People leave out accents, signs and blanks, and may speak another language than their app.
  return foods.filter(
    ({ name }) =>
      unsigned(name) === unsigned(said) ||
      words.every((word) => saidOf(foldSearchText(name), foldSearchText(word)) === WHOLE) ||
      isSameWord(plain(name), plain(said)),
  );
}

const MOST = 5;

/**
 * Returns the foods between which the person can choose. `food` is a name by which the next call
 * finds just this one.
 */
export const candidatesOf = (found: readonly FoodDraft[], source: 'local' | 'off') =>
  found.slice(0, MOST).map((candidate) => {
    const names = namesOf(candidate);
    const { name, brand, unit } = candidate;
    return {
      food: names.find((one) => foodsNamed(found, one).length === 1) ?? names.at(-1)!,
      name,
      brand: brand || '',
      portion: portionOf(candidate),
      unit: unit || 'g',
      source,
    };
  });
