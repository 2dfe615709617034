import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';

const require = createRequire(import.meta.url);
export const EMOJI_PACKAGE = require.resolve('emoji-picker-element-data/package.json');

interface Emoji {
  emoji: string;
  annotation: string;
  tags?: string[];
  shortcodes?: string[];
}
const read = (source: string) =>
  JSON.parse(
    readFileSync(require.resolve(`emoji-picker-element-data/${source}/data.json`), 'utf8'),
  ) as Emoji[];

/** The package's best words for each language of the app. */
const SOURCES = {
  en: 'en/emojibase',
  de: 'de/cldr',
  es: 'es/cldr',
  fr: 'fr/emojibase',
  ru: 'ru/emojibase',
};
export const EMOJI_LANGUAGES = Object.keys(SOURCES) as (keyof typeof SOURCES)[];

const wordsOf = ({ annotation, tags = [], shortcodes = [] }: Emoji) => [
  ...annotation.split(' '),
  ...tags,
  ...shortcodes.flatMap((code) => code.split('_')),
];

/** Returns all emoji with their names in a language. They are also found by English words. */
export function emojiIn(language: keyof typeof SOURCES): string {
  const english = new Map(read(SOURCES.en).map((one) => [one.emoji, wordsOf(one)]));
  const all = read(SOURCES[language]).map((one) => ({
    ...one,
    // The panel shows these when the pointer rests on an emoji.
    shortcodes: [one.annotation],
    tags: [...new Set([...wordsOf(one), ...(english.get(one.emoji) ?? [])])],
  }));
  return JSON.stringify(all);
}
