/** A list as a person has put it: what their order names comes first, all else follows as it stood. */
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

/** Takes an element out of a list, or adds it at the end if it wasn't there. */
export const toggled = <One>(list: readonly One[], one: One): One[] =>
  list.includes(one) ? list.filter((other) => other !== one) : [...list, one];
