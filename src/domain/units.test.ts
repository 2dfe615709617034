/*
 * Pins down how food units are converted, read, grouped, searched and extended. `servingRatio`
 * brings both amounts to the basis of the food's nutrition and divides them, or compares the bare
 * quantities if that fails. The searches run on groups built by `unitGroupsWithCustom`, so their
 * expected order also depends on the order of its groups.
 */
import { describe, expect, it } from 'vitest';
import {
  addUnit,
  altUnitGrams,
  type MeasurableFood,
  parseAltUnits,
  searchUnits,
  servingRatio,
  unitGrams,
  unitGroupsWithCustom,
} from './units';

const slice = [{ abbr: 'slice', grams: 25 }];

describe('the ratio of two servings', () => {
  // With a density, 2 tbsp are 29.574 ml × 0.92 = 27.20808 g, so the ratio to 100 g is 0.2720808.
  // Without one the volume can't become grams, and 2 / 100 is left. The bottle's 515 g / 1.03 make
  // 500 ml, five times the first amount.
  it.each<[string, Parameters<typeof servingRatio>, number]>([
    ['grams to a cup', [100, 'g', 1, 'cup'], 2.36588],
    ['by density', [100, 'g', 2, 'tbsp', { nutrition_basis: 'g', density_g_ml: 0.92 }], 0.2720808],
    ['without density', [100, 'g', 2, 'tbsp', { nutrition_basis: 'g' }], 0.02],
    ['the food has a unit of its own', [100, 'g', 3, 'Slice', { alt_units: slice }], 0.75],
    [
      'its own unit, nutrition per ml',
      [
        100,
        'ml',
        1,
        'bottle',
        { nutrition_basis: 'ml', density_g_ml: 1.03, alt_units: [{ abbr: 'bottle', grams: 515 }] },
      ],
      5,
    ],
    ['no first quantity counts as 100', ['', 'g', 50, 'g'], 0.5],
    ['no second quantity changes nothing', ['30g', 'g', null, 'g'], 1],
    ['units that nothing compares', [1, 'piece', 50, 'g'], 50],
  ])('%s', (_, from, expected) => expect(servingRatio(...from)).toBeCloseTo(expected, 7));
});

it('units are read in any case, and only standard ones have a size', () => {
  expect([unitGrams('CuP'), unitGrams('piece'), unitGrams('')]).toEqual([236.588, null, null]);
});

it('own units are read from a list or its text, without unusable ones', () => {
  expect([parseAltUnits('[]'), parseAltUnits('{}'), parseAltUnits('['), parseAltUnits('')]).toEqual(
    [[], null, null, null],
  );
  // The first "Slice" weighs nothing and is skipped, so the lookup goes on to the second one with
  // 25 g.
  const twice = JSON.stringify([{ abbr: 'Slice', grams: 0 }, ...slice]);
  expect(altUnitGrams(twice, 'SLICE')).toBe(25);
  const stored: unknown = { alt_units: twice };
  expect(servingRatio(100, 'g', 3, 'slice', stored as MeasurableFood)).toBe(0.75);
});

it('own units come first, and there are no empty groups', () => {
  const [custom] = unitGroupsWithCustom([{ abbr: 'scoop' }, { abbr: '', full: 'nothing' }]);
  expect(custom).toEqual({ label: 'units.custom', units: [{ abbr: 'scoop', full: 'scoop' }] });
  // An own unit without a short name is dropped, and then the custom group is left out too.
  expect(unitGroupsWithCustom([{ full: 'nothing' }])[0]!.label).toBe('units.mass_metric');
  expect(unitGroupsWithCustom('broken')[0]!.label).toBe('units.mass_metric');
});

it('units are found by both names, also without accents', () => {
  const groups = unitGroupsWithCustom([{ abbr: 'sc', full: 'Crème scoop' }]);
  const found = (text: string) =>
    searchUnits(groups, text).flatMap(({ units }) => units.map(({ abbr }) => abbr));
  expect(found('tb')).toEqual(['tbsp']);
  expect(found('oz')).toEqual(['oz', 'fl oz']);
  expect(found('creme')).toEqual(['sc']);
  expect(found('nothing')).toEqual([]);
});

it('units are found by their English name and the one in the person’s language', () => {
  const german = (name: string) => (name === 'slice' ? 'Scheibe' : name);
  const found = (text: string) =>
    searchUnits(unitGroupsWithCustom([]), text, german).flatMap(({ units }) => units);
  // "schei" is part of the translated name and "slic" of the English one. "tranches" is in
  // neither, and is found only because `isSameUnit` knows the word. The units come back
  // untranslated.
  expect([found('schei'), found('slic'), found('tranches')]).toEqual(
    Array(3).fill([{ abbr: 'slice', full: 'slice' }]),
  );
});

it('a whole name comes before one that contains it', () => {
  const first = (text: string) => searchUnits(unitGroupsWithCustom([]), text)[0]!.units[0]!.abbr;
  // "liter" is also in "milliliter", which stands earlier in its group, so only the rank puts "l"
  // first. "mill" is a whole name nowhere, so the order of the groups decides and "mg" wins.
  expect(['liter', 'litre', 'gram', 'ounce', 'cup', 'mill'].map(first)).toEqual([
    'l',
    'l',
    'g',
    'oz',
    'cup',
    'mg',
  ]);
});

it('a food’s own slice, in any language, leaves no other slice to choose', () => {
  const abbrs = (own: string) =>
    unitGroupsWithCustom([{ abbr: 'Scheibe' }], [{ abbr: own, grams: 45 }]).flatMap(({ units }) =>
      units.map(({ abbr }) => abbr),
    );
  const others = 'g mg kg oz lb ml l tsp tbsp fl oz cup piece';
  // Both the person's "Scheibe" and the standard "slice" have to go, whichever word the food uses.
  for (const own of ['scheiben', 'slice', 'ломтика'])
    expect(abbrs(own).join(' ')).toBe(`${own} ${others}`);
});

it.each([
  ['CUP', '', null],
  ['fl oz', 'Flask', null],
  [' ', 'Nothing', null],
  ['Scoop', '', null],
  [' shot ', ' shot glass ', { abbr: 'shot', full: 'shot glass' }],
  ['stick', '  ', { abbr: 'stick', full: 'stick' }],
])('a new unit "%s" called "%s"', (abbr, full, added) => {
  const own = [{ abbr: 'scoop', full: 'scoop' }];
  // A refused unit gives null, which `&&` passes on as the expected result.
  expect(addUnit(own, abbr, full)).toEqual(added && [...own, added]);
});
