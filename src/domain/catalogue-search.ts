import { foldSearchText } from './search';

interface Named {
  name?: string | null;
  brand?: string | null;
}

export interface Matches<Item> {
  /** The first results in the order of the list, up to the wanted number. */
  items: Item[];
  /** How many results there are in all. */
  count: number;
}
export type Search<Item> = (
  text: string,
  limit?: number,
  where?: (item: Item) => boolean,
) => Matches<Item>;

/** From this length on, a word may have a typing mistake. Shorter ones would match too many others. */
const FORGIVEN = 4;
const TAKEN = 3;

const wordsOf = (text: string) => foldSearchText(text).split(/\s+/).filter(Boolean);

/** Whether two words differ by one letter at most. */
function isNear(long: string, short: string): boolean {
  const more = long.length - short.length;
  if (more < 0) return isNear(short, long);
  if (more > 1) return false;
  let same = 0;
  while (same < short.length && long[same] === short[same]) same++;
  return long.slice(same + 1) === short.slice(same + 1 - more);
}

/**
 * Finds items that have every word of a text in their name or brand, with at most one wrong letter
 * in each. Twenty thousand foods share many words, so each different word is compared only once,
 * and words that were typed already aren't compared again.
 */
export function searchOf<Item extends Named>(items: readonly Item[]): Search<Item> {
  const places = new Map<string, number>();
  const placeOf = (word: string) => {
    const place = places.get(word) ?? places.size;
    if (place === places.size) places.set(word, place);
    return place;
  };
  const wordsIn = items.map(({ name, brand }) =>
    wordsOf(`${name ?? ''} ${brand ?? ''}`).map(placeOf),
  );
  const words = [...places.keys()];
  let known = new Map<string, Uint8Array>();
  let last: { text?: string; found: readonly Item[] } = { found: [] };

  function matching(typed: string): Uint8Array {
    const forgives = typed.length >= FORGIVEN;
    const matches = new Uint8Array(words.length);
    words.forEach((word, place) => {
      if (word.includes(typed) || (forgives && word.length >= TAKEN && isNear(word, typed)))
        matches[place] = 1;
    });
    return matches;
  }

  function all(text: string): readonly Item[] {
    known = new Map(wordsOf(text).map((word) => [word, known.get(word) ?? matching(word)]));
    const wanted = [...known.values()];
    return items.filter((_, place) =>
      wanted.every((matches) => wordsIn[place]!.some((word) => matches[word])),
    );
  }

  return (text, limit = Infinity, where) => {
    // A screen asks several times for the same text: whether there is anything, and then for its rows.
    if (text !== last.text) last = { text, found: all(text) };
    const found = where ? last.found.filter(where) : last.found;
    return { items: found.slice(0, limit), count: found.length };
  };
}
