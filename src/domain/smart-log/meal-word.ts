const NOON = ['lunch', 'noon', 'midday'];

/** What meals are called by people who have names of their own for them. */
const OTHER_WORDS: Record<string, readonly string[]> = {
  breakfast: ['breakfast', 'morning', 'am', 'wake', 'first'],
  brunch: NOON,
  lunch: NOON,
  dinner: ['dinner', 'supper', 'evening', 'night'],
  snack: ['snack', 'snacks'],
};

/** The place of the meal that a word means; null when it means none. */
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
  const others = Object.hasOwn(OTHER_WORDS, said) ? OTHER_WORDS[said]! : [];
  return (
    placeOf((name) => name === said) ??
    placeOf((name) => name === closest) ??
    placeOf((name) => others.some((other) => name.startsWith(other))) ??
    placeOf((name) => others.some((other) => name.includes(other)))
  );
}
