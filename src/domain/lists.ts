/**
 * Sorts a list as the person has chosen. Elements that their order doesn't contain follow in the
 * usual order.
 */
export function inStoredOrder<One>(
  list: readonly One[],
  order: readonly string[],
  keyOf: (one: One) => string,
): One[] {
  const place = (one: One) => {
    const named = order.indexOf(keyOf(one));
    return named < 0 ? order.length : named;
  };
  return [...list].sort((a, b) => place(a) - place(b));
}

export const moved = <One>(list: readonly One[], from: number, to: number): One[] => {
  const rest = list.toSpliced(from, 1);
  return rest.toSpliced(to, 0, list[from]!);
};

/** Removes an element from a list, or adds it at the end if it isn't there. */
export const toggled = <One>(list: readonly One[], one: One): One[] =>
  list.includes(one) ? list.filter((other) => other !== one) : [...list, one];
