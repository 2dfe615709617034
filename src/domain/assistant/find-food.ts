import { portionOf } from '../amount';
import type { FoodDraft } from '../records';

const plain = (text: unknown) =>
  String(text ?? '')
    .trim()
    .toLowerCase();

/** The same words in any order, whatever stands between them. */
const words = (text: string) =>
  plain(text)
    .split(/[\s,;:()"“”·–—-]+/)
    .filter(Boolean)
    .sort()
    .join(' ');

/** The names that a food can be asked for by, from the shortest to the one that fits it alone. */
function namesOf({ name, brand, portion, unit }: FoodDraft): string[] {
  const full = [name, brand].filter(Boolean).join(' ');
  return [name, full, `${full} ${portionOf({ portion, unit })} ${unit || 'g'}`];
}

/** Of foods that look the same to a person, only one is offered. */
export const distinctFoods = <Food extends FoodDraft>(foods: readonly Food[]): Food[] =>
  [
    ...new Map(foods.toReversed().map((food) => [words(namesOf(food).at(-1)!), food])).values(),
  ].reverse();

/** Foods with this name; else those that the name means together with a brand, or a portion. */
export function foodsNamed<Food extends FoodDraft>(foods: readonly Food[], said: string): Food[] {
  const same = foods.filter(({ name }) => plain(name) === plain(said));
  if (same.length) return same;
  return distinctFoods(
    foods.filter((food) => namesOf(food).some((name) => words(name) === words(said))),
  );
}

export const foodsContaining = <Food extends FoodDraft>(foods: readonly Food[], said: string) =>
  foods.filter(({ name }) => plain(name).includes(plain(said)));

const MOST = 5;

/** What the person chooses from. `food` names each so that the next call finds it alone. */
export const candidatesOf = (found: readonly FoodDraft[], source: 'local' | 'off') =>
  found.slice(0, MOST).map((candidate) => {
    const names = namesOf(candidate);
    const { name, brand, unit } = candidate;
    return {
      food: names.find((one) => foodsNamed(found, one).length === 1) ?? names.at(-1)!,
      ...{ name, brand: brand || '', portion: portionOf(candidate), unit: unit || 'g', source },
    };
  });
