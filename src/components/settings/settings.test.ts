// @vitest-environment jsdom
import { get } from 'svelte/store';
import { expect, test } from 'vitest';
import { services } from '@/app/runtime/services';
import { t, type Lookup } from '@/i18n';
import { chosenName } from './chosen-name';
import { columnsAroundFold } from './columns';
import { findSections, queryOf } from './search';
import type { Facts } from './section';
import { SECTIONS } from './sections';

// Each row holds a typed text and the sections that remain, in the order of the table. Case,
// accents and spaces at the ends don't matter, as ' Thème ' shows. One matching word isn't enough,
// though: 'dark theme' finds nothing.
test.each([
  ['thumb', ['diary', 'foods']],
  ['page banner', ['appearance']],
  [' Thème ', ['appearance']],
  ['units', ['regional', 'diary', 'customUnits']],
  ['log out', ['profile']],
  ['Import & Export', ['importExport']],
  ['from another app', ['importExport']],
  // These are names of settings that aren't among the search words.
  ['Quick Calories Display', ['diary']],
  ['Folate', ['nutrients']],
  ['dark theme', []],
  ['Regional & Units', []],
])('"%s" leaves %j', (text, ids) => {
  expect([...findSections(queryOf(text), get(t))]).toEqual(ids);
});

test('settings are searched in the language that is shown, then in English', () => {
  // Knows two German texts and returns the key itself for the others.
  const german: Lookup = (key: string) =>
    key === 'settings.regional.circumference'
      ? 'Körperumfang'
      : key === 'settings_search.water'
        ? 'Wasser, Behälter'
        : key;
  // 'Zinc' has no German text here, so only the English one can match.
  const found = ['körperumf', 'Behälter', 'Zinc'].map((text) => [
    ...findSections(queryOf(text), german),
  ]);
  expect(found).toEqual([['regional'], ['water'], ['nutrients']]);
});

test('without published releases the search for updates isn’t offered', () => {
  // The facts are empty because the answer must depend on the address alone.
  const isListed = (releases: string) => {
    services.releases = releases;
    return SECTIONS.find(({ id }) => id === 'updates')!.listed!({} as Facts);
  };
  expect([isListed(''), isListed('https://api.github.com/repos/a/b/releases')]).toEqual([
    false,
    true,
  ]);
});

test('no setting is listed twice', () => {
  // Rows that load a component have no `key` and don't count.
  const keys = SECTIONS.flatMap((section) => section.groups ?? [])
    .flatMap(({ rows }) => rows)
    .flatMap((row) => ('key' in row ? [row.key] : []));
  // Without this an empty table would pass, since 0 equals 0.
  expect(keys.length).toBeGreaterThan(50);
  expect(new Set(keys).size).toBe(keys.length);
});

/**
 * The hinge is 430 − 400 = 30 wide. The list gets the space before it, 400 − 16 = 384, and the
 * section the space after it. The limits are 200 for the list and 290 for the section: 200 + 520 −
 * 430 = 290 is enough, 289 isn't.
 */
const hinge = { posture: 'book', separating: true, vertical: true, start: 400, end: 430 } as const;
test.each([
  ['room on both sides', hinge, { left: 16, width: 800 }, { rail: 384, hinge: 30 }],
  ['just enough', hinge, { left: 200, width: 520 }, { rail: 200, hinge: 30 }],
  ['the list too narrow', hinge, { left: 201, width: 800 }, null],
  ['the section too narrow', hinge, { left: 200, width: 519 }, null],
  ['held flat', { ...hinge, posture: 'flat' } as const, { left: 16, width: 800 }, null],
  ['no fold', null, { left: 16, width: 800 }, null],
])('two columns around a hinge: %s', (_, fold, area, columns) => {
  expect(columnsAroundFold(fold, area)).toEqual(columns);
});

// A blank nickname gives way to the trimmed name, and 'Local User' counts as no name.
test.each([
  [' Kim ', 'Kim Berg', 'Kim'],
  [' ', ' Kim Berg ', 'Kim Berg'],
  [null, 'Local User', ''],
])('somebody with the nickname %j and the name %j is called "%s"', (nickname, full_name, name) => {
  expect(chosenName({ nickname, full_name })).toBe(name);
});
