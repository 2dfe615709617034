/*
 * The units on packages and in food databases, and the unit in which Open Food Facts stores each
 * nutrient.
 */

interface Unit {
  standard: string;
  factor: number;
}

/** Each standard unit with a factor, and the names that mean this many of it. */
const OFF_UNITS: readonly [standard: string, factor: number, names: string][] = [
  ['%', 1, '%, percent'],
  ['% dv', 1, '% dv, %dv, percent dv'],
  ['% vol', 1, '% vol, %vol, percent vol'],
  ['% vol (alcohol)', 1, '% vol (alcohol), percent vol (alcohol)'],
  ['g', 1e-6, 'mcg, mcgs, microgram, micrograms, µg, ug, мкг'],
  ['g', 0.001, 'mg, mgs, milligram, milligrams, milligramm, мг'],
  [
    'g',
    1,
    'g, gm, gms, gr, gram, grama, gramas, gramm, gramme, grammes, grammi, grammo, gramo, gramos, grams, gramy, gramów, grm, grs, г, гр, грамм, грамма, граммы, граммов',
  ],
  ['g', 28.349523125, 'onz, oz, ozs'],
  ['g', 453.59237, 'lb, lbs, pound, pounds'],
  ['g', 500, 'metric pound, metric pounds, metric-pound'],
  ['g', 1000, 'kg, kgr, kgs, kilo, kilogram, kilograms, kilos, кг'],
  ['iu', 1, 'i.e, i.u, ie, international unit, iu, u.i, ui'],
  ['kj', 1, 'kilojoule, kilojoules, kj, kjs, кдж'],
  ['kj', 4.184, 'cal, calorie, calories, cals, kcal, kcals, kilocalorie, kilocalories, ккал'],
  [
    'ml',
    1,
    'milliliter, milliliters, millilitre, millilitres, mililitro, mililitros, millilitri, ml, mls, mlt, cc, мл, миллилитр, миллилитра, миллилитров, pinch, pinches',
  ],
  ['ml', 5, 'metric teaspoon, teaspoon, teaspoons, tsp'],
  [
    'ml',
    10,
    'centiliter, centiliters, centilitre, centilitres, centilitri, centilitro, centilitros, zentiliter, cl, cls',
  ],
  ['ml', 15, 'tablespoon, tablespoons, tbsp'],
  [
    'ml',
    29.5735,
    'fl, fl oz, fl. oz, fl. oz., fl.oz, fl.oz., floz, fluid ounce, fluid ounces, oza',
  ],
  ['ml', 30, 'dash, splash'],
  [
    'ml',
    100,
    'deciliter, deciliters, decilitre, decilitres, decilitri, decilitro, decilitros, deziliter, dl, dls',
  ],
  ['ml', 240, 'cup, cups'],
  ['ml', 1000, 'l, liter, liters, litre, litres, litri, litro, litros, ls, л, литр, литра, литров'],
  ['ml', 3785.41, 'gal, gallon, gallons, gals'],
];
const units = new Map<string, Unit>(
  OFF_UNITS.flatMap(([standard, factor, names]) =>
    names.split(', ').map((name) => [name, { standard, factor }] as const),
  ),
);

export const lookupOffUnit = (name: unknown): Unit | undefined =>
  units.get(String(name ?? '').toLowerCase());

/** The value of one international unit (IU), in the unit of the daily value. */
export const OFF_IU_FACTORS: Record<string, number> = {
  'vitamin-a': 0.3,
  'vitamin-d': 0.025,
  'vitamin-d3': 0.025,
  'vitamin-e': 0.666666666666667,
  'vitamin-c': 0.05,
};

/** The values that "100 % DV" stands for. */
const DAILY_VALUES: Record<string, [value: number, unit: string]> = {
  'vitamin-a': [1500, 'µg'],
  'vitamin-d': [20, 'µg'],
  'vitamin-d3': [20, 'µg'],
  'vitamin-e': [20, 'mg'],
  'vitamin-k': [80, 'µg'],
  'vitamin-c': [60, 'mg'],
  'vitamin-b1': [1.2, 'mg'],
  'vitamin-b2': [1.7, 'mg'],
  'vitamin-pp': [20, 'mg'],
  'vitamin-b6': [2, 'mg'],
  'vitamin-b9': [400, 'µg'],
  folates: [400, 'µg'],
  'vitamin-b12': [6, 'µg'],
  biotin: [300, 'µg'],
  'pantothenic-acid': [10, 'mg'],
  potassium: [4700, 'mg'],
  chloride: [3400, 'mg'],
  calcium: [1300, 'mg'],
  phosphorus: [1000, 'mg'],
  iron: [18, 'mg'],
  magnesium: [400, 'mg'],
  zinc: [15, 'mg'],
  copper: [2, 'mg'],
  manganese: [2, 'mg'],
  selenium: [70, 'µg'],
  chromium: [120, 'µg'],
  molybdenum: [75, 'µg'],
  iodine: [150, 'µg'],
};

const SHARES = [
  'cocoa',
  'whole-grain',
  'moisture',
  'fruits-vegetables-nuts',
  'fruits-vegetables-nuts-dried',
  'fruits-vegetables-legumes',
  'collagen-meat-protein-ratio',
];
const TARGETS: Record<string, string> = {
  'energy-kj': 'kJ',
  'energy-kcal': 'kcal',
  energy: 'kJ',
  alcohol: '% vol',
  'water-hardness': 'mmol/l',
  ph: '',
  'nova-group': '',
  ...Object.fromEntries(SHARES.map((key) => [key, '%'])),
};
const targetOf = (key: string) => TARGETS[key] ?? (/^(fruits|collagen)/.test(key) ? '%' : 'g');

/** Whether a value is a share or a grade, which is the same for a serving as for 100 g. */
export const isRelative = (key: string) =>
  ['alcohol', 'acidity', 'nova-group', ...SHARES].includes(key);

/** Converts a value to the standard unit. Energy in kcal becomes whole kilojoules. */
function toStandard(value: number, unit: unknown): number {
  const factor = lookupOffUnit(unit)?.factor ?? 1;
  return String(unit).toLowerCase() === 'kcal' ? Math.trunc(value * 4.184 + 0.5) : value * factor;
}
const isCalled = (unit: unknown, name: string) => String(unit ?? '').toLowerCase() === name;
const toKcal = (value: number, unit: unknown) =>
  isCalled(unit, 'kj') ? Math.trunc(value / 4.184 + 0.5) : value;
const toKj = (value: number, unit: unknown) =>
  isCalled(unit, 'kcal') ? Math.trunc(value * 4.184) : value;

/** Converts a reference quantity to grams or millilitres. */
export const standardQuantity = (quantity: number, unit: unknown) =>
  lookupOffUnit(unit) ? toStandard(quantity, unit) : quantity;

export interface NutrientEntry {
  value?: number;
  unit?: string;
  modifier?: string;
}

/**
 * Converts an entry to the unit in which its nutrient is stored. Returns null if the entry's unit
 * isn't known.
 */
export function normaliseOffNutrientUnit(entry: NutrientEntry, key: string): NutrientEntry | null {
  const target = targetOf(key);
  if (entry.unit === target) return entry;
  let { value, unit } = entry;
  const [daily, dailyUnit] = DAILY_VALUES[key] ?? [];
  const perUnit = OFF_IU_FACTORS[key];
  const name = unit?.toUpperCase();
  const factor = name === 'IU' ? perUnit : name === '% DV' && daily ? daily / 100 : undefined;
  if (factor) {
    value = value === undefined ? value : value * factor;
    unit = dailyUnit;
  }
  if (value !== undefined) {
    if (target === 'kcal') value = toKcal(value, unit);
    else if (target === 'kJ') value = toKj(value, unit);
    else if (!lookupOffUnit(unit)) return null;
    else value = toStandard(value, unit);
  }
  return { ...entry, value, unit: target };
}
