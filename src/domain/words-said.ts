import type { FoodDraft } from './records';
import { isCalled } from './word-endings';

const LETTER = /[\p{L}\p{M}\p{N}]/u;
const WITHOUT_SPACES =
  /[\p{scx=Han}\p{scx=Hira}\p{scx=Kana}\p{scx=Thai}\p{scx=Laoo}\p{scx=Khmr}\p{scx=Mymr}]/u;

/** How much of a word was said: nothing of it, its beginning or end, or all of it. */
const [NOTHING, PART] = [0, 1];
export const WHOLE = 2;

/**
 * Returns how much a name has of what was said. Letters within a word don't count, because a steak
 * is no tea. Only where no spaces part the words, they may be one.
 */
export function saidOf(name: string, said: string): number {
  if (!said) return NOTHING;
  let most = NOTHING;
  for (let at = name.indexOf(said); at >= 0 && most < WHOLE; at = name.indexOf(said, at + 1)) {
    const beside = [name[at - 1], name[at + said.length]];
    most = Math.max(most, beside.filter((next) => !next || !LETTER.test(next)).length);
  }
  return most || (WITHOUT_SPACES.test(said) && name.includes(said) ? PART : NOTHING);
}

/** Foods that have whole words of what was said, and foods that have only a part of a word. */
export interface Found<Item> {
  whole: Item[];
  parts: Item[];
}

/** Finds foods by what was said. A whole word may have another ending, as in "two eggs". */
export function findSaid<Item extends FoodDraft>(
  items: readonly Item[],
  words: readonly string[],
  language: string,
  saidOfItem: (item: Item) => number,
): Found<Item> {
  const found: Found<Item> = { whole: [], parts: [] };
  for (const item of items) {
    const said = saidOfItem(item);
    if (said === WHOLE || isCalled(item, words, language)) found.whole.push(item);
    else if (said) found.parts.push(item);
  }
  return found;
}

/** A food with one of these words may be another than its first noun: "pomme de terre", "riz au lait". */
const LINK =
  /\s(d['’]|(with|of|in|and|on|mit|und|aus|auf|con|del?|en|y|al?|du|des|aux?|à|et|со?|из|и|в)\s)/iu;

/** Whether this is what a food is. Green tea is "tea", but rice pudding isn't "rice". */
export const isPlainly = (food: FoodDraft, said: string, language: string): boolean =>
  isCalled(food, said.toLowerCase().trim().split(/\s+/), language) &&
  (LINK.test(said) || !LINK.test(food.name));

/** Puts those foods first that plainly are what was said: for "honey" no granola with honey. */
export const plainlyFirst = <Food extends FoodDraft>(
  foods: readonly Food[],
  said: string,
  language: string,
): Food[] =>
  [true, false].flatMap((first) =>
    foods.filter((food) => isPlainly(food, said, language) === first),
  );
