import { unitOfWord } from '@/domain/unit-words';
import { format } from './format';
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
const nameKeys = (kind: NameKind, value: string): string[] =>
  [nameIn(value), value].map((name) => `names.${kind}.${name}`);

/**
 * Returns the key of a name that the app itself has given, or undefined if a person has written it.
 * `english` returns a text of the English catalog.
 */
export const keyOfName = (
  kind: NameKind,
  value: string,
  english: (key: string) => string | undefined,
): string | undefined => {
  const named = (one: string) =>
    nameKeys(kind, one).find((key) => {
      const text = english(key);
      return !!text && format(text, { count: 1 }, 'en') === one;
    });
  // Foods keep the unit that is on their packet, such as "scheiben", in small letters.
  const isOnPacket = kind === 'units' && value === value.toLowerCase();
  return named(value) ?? (isOnPacket ? named(unitOfWord(value) ?? '') : undefined);
};
