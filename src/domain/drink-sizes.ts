import { unitOfWord } from './unit-words';

/** The millilitres in a glass, a bottle and so on. */
const DRINK_SIZES: Record<string, number> = {
  glass: 240,
  cup: 240,
  mug: 350,
  can: 355,
  sip: 30,
  gulp: 60,
  bottle: 500,
  'water bottle': 500,
  'small bottle': 330,
  'large bottle': 750,
  jug: 1000,
  pitcher: 1000,
};

/** Returns the size of a drink by a word in any language of the app, or 0 for other words. */
export function drinkSize(word: string): number {
  const called = Object.hasOwn(DRINK_SIZES, word) ? word : unitOfWord(word);
  return (called && DRINK_SIZES[called]) || 0;
}
