import type english from './en.json';

export type NameKind = keyof typeof english.names;

const nameIn = (value: string) =>
  value
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, ' ')
    .trim()
    .replaceAll(' ', '_');

/**
 * Returns the keys under which a catalog may have the name of a value that is stored in English,
 * such as "names.units.fl_oz". The second key keeps capital letters, because water is measured in
 * "L" and the milk of a recipe in "l".
 */
export const nameKeys = (kind: NameKind, value: string): string[] =>
  [nameIn(value), value].map((name) => `names.${kind}.${name}`);
