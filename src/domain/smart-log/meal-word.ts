const NOON = ['lunch', 'noon', 'midday'];

/** Words by which a meal can be recognised if people have named their meals themselves. */
const OTHER_WORDS: Record<string, readonly string[]> = {
  breakfast: ['breakfast', 'morning', 'am', 'wake', 'first'],
  brunch: NOON,
  lunch: NOON,
  dinner: ['dinner', 'supper', 'evening', 'night'],
  snack: ['snack', 'snacks'],
};

/** Returns the number of the meal that a word means, or null. */
export function resolveMealSlot(
  word: string | null | undefined,
  mealNames: readonly string[],
): number | null {
  const said = (word ?? '').trim().toLowerCase();
  if (!said) return null;
  const names = mealNames.map((name) => name.toLowerCase());
  const placeOf = (isMeant: (name: string) => boolean) => {
    const place = names.findIndex(isMeant);
    return place < 0 ? null : place;
  };
  const [closest] = names
    .filter((name) => name && (name.includes(said) || said.includes(name)))
    .sort((one, other) => one.length - other.length);
  const synonyms = Object.hasOwn(OTHER_WORDS, said) ? OTHER_WORDS[said]! : [];
  return (
    placeOf((name) => name === said) ??
    placeOf((name) => name === closest) ??
    placeOf((name) => synonyms.some((synonym) => name.startsWith(synonym))) ??
    placeOf((name) => synonyms.some((synonym) => name.includes(synonym)))
  );
}
