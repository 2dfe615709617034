/*
 * Checks the flag and name of each tag together, including capital letters, a part of a country, a
 * word the table lacks, and null.
 */
import { expect, test } from 'vitest';
import { originCountryName, originFlag } from './origin';

test.each([
  ['en:france', '🇫🇷', 'France'],
  ['EN:France', '🇫🇷', 'France'],
  ['united-kingdom', '🇬🇧', 'United Kingdom'],
  ['en:scotland', '🇬🇧', 'Scotland'],
  ['en:cote-d-ivoire', '🇨🇮', 'Cote D Ivoire'],
  ['en:tuvalu', '🇹🇻', 'Tuvalu'],
  ['fr:allemagne', '', 'Allemagne'],
  [null, '', ''],
])('%s has the flag "%s" and the name "%s"', (tag, flag, name) => {
  expect([originFlag(tag), originCountryName(tag)]).toEqual([flag, name]);
});
