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

/** Returns 0 for any other word. */
export const drinkSize = (word: string): number =>
  Object.hasOwn(DRINK_SIZES, word) ? DRINK_SIZES[word]! : 0;
