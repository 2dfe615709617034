/*
 * Checks that the tags of one emoji hold a word of the chosen language as well as the English
 * ones, for each language offered.
 */
import { expect, test } from 'vitest';
import { EMOJI_LANGUAGES, emojiIn } from './emoji';

const JOY = { en: 'laugh', de: 'lachen', es: 'risa', fr: 'joie', ru: 'смешно' };

test.each(EMOJI_LANGUAGES)(
  'an emoji is found by a word of the language "%s", and in English',
  (code) => {
    const all = JSON.parse(emojiIn(code)) as { emoji: string; tags: string[] }[];
    const { tags } = all.find(({ emoji }) => emoji === '😂')!;
    expect(tags).toEqual(expect.arrayContaining([JOY[code], 'laugh', 'lol']));
  },
);
