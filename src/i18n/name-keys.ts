import type english from './en.json';

export type NameKind = keyof typeof english.names;

const nameIn = (value: string) =>
  value
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, ' ')
    .trim()
    .replaceAll(' ', '_');

/**
 * Where catalogs may have the name of a value that is stored in English: "names.units.fl_oz". Litres of water
 * are "L", those of a recipe "l".
 */
export const nameKeys = (kind: NameKind, value: string): string[] =>
  [nameIn(value), value].map((name) => `names.${kind}.${name}`);
