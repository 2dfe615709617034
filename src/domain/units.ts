import type { AltUnit, CustomUnit, FoodDraft } from './records';
import { foldSearchText } from './search';
import type { TextKey } from './text-key';
import { unitOfWord } from './unit-words';

export interface UnitGroup {
  label: TextKey;
  units: CustomUnit[];
}
const group = (label: TextKey, names: Record<string, string>): UnitGroup => ({
  label,
  units: Object.entries(names).map(([abbr, full]) => ({ abbr, full })),
});

export const UNIT_GROUPS: readonly UnitGroup[] = [
  group('units.mass_metric', { g: 'gram', mg: 'milligram', kg: 'kilogram' }),
  group('units.mass_us', { oz: 'ounce', lb: 'pound' }),
  group('units.volume_metric', { ml: 'milliliter', l: 'liter' }),
  group('units.volume_us', {
    tsp: 'teaspoon',
    tbsp: 'tablespoon',
    'fl oz': 'fluid ounce',
    cup: 'cup',
  }),
  group('units.count', { piece: 'piece', slice: 'slice' }),
];

/** Whether both are the same unit, such as "slice" and "Scheiben". */
export const isSameUnit = (one: string, other: string): boolean =>
  plain(one) === plain(other) || (unitOfWord(one) ?? one) === unitOfWord(other);

/**
 * Returns the groups of units. Those of the food come first, then the person's own. A unit that the
 * food has under another name is left out, because only the food's has the right weight.
 */
export function unitGroupsWithCustom(
  customUnits: unknown,
  unitsOfFood: readonly AltUnit[] = [],
): UnitGroup[] {
  const ofFood = unitsOfFood.map(({ abbr }) => ({ abbr, full: abbr }));
  const others = withCustom(customUnits)
    .map(({ label, units }) => ({
      label,
      units: units.filter(({ abbr }) => !ofFood.some((one) => isSameUnit(one.abbr, abbr))),
    }))
    .filter(({ units }) => units.length);
  return ofFood.length ? [{ label: 'units.of_food', units: ofFood }, ...others] : others;
}

function withCustom(customUnits: unknown): UnitGroup[] {
  const own = (Array.isArray(customUnits) ? (customUnits as Partial<CustomUnit>[]) : [])
    .filter((unit) => unit?.abbr)
    .map(({ abbr, full }) => ({ abbr: abbr!, full: full || abbr! }));
  return own.length ? [{ label: 'units.custom', units: own }, ...UNIT_GROUPS] : [...UNIT_GROUPS];
}

/** Adds a unit to the person's own. Returns null if it has no name, or if its short name is taken. */
export function addUnit(
  own: readonly CustomUnit[],
  short: string,
  full: string,
): CustomUnit[] | null {
  const abbr = short.trim();
  const known = unitGroupsWithCustom(own).flatMap(({ units }) => units);
  const taken = known.some((unit) => unit.abbr.toLowerCase() === abbr.toLowerCase());
  return abbr && !taken ? [...own, { abbr, full: full.trim() || abbr }] : null;
}

/**
 * Finds units by their short or full name, in English or as `nameOf` translates it. Whole names come
 * first, because "liter" is also a part of "milliliter".
 */
export function searchUnits(
  groups: UnitGroup[],
  text: string,
  nameOf = (name: string) => name,
): UnitGroup[] {
  const query = foldSearchText(text).trim().replace('litre', 'liter');
  const rank = ({ abbr, full }: CustomUnit) => {
    const names = [abbr, full, nameOf(abbr), nameOf(full)].map(foldSearchText);
    if (names.includes(query) || isSameUnit(abbr, query)) return 2;
    return names.some((name) => name.includes(query)) ? 1 : 0;
  };
  return groups
    .map(({ label, units }) => ({
      label,
      units: units.filter(rank).sort((one, other) => rank(other) - rank(one)),
    }))
    .filter(({ units }) => units.length)
    .sort((one, other) => rank(other.units[0]!) - rank(one.units[0]!));
}

/** The grams in one of each unit. */
const MASS = new Map([
  ['g', 1],
  ['mg', 0.001],
  ['kg', 1000],
  ['oz', 28.3495],
  ['lb', 453.592],
]);
/** The millilitres in one of each unit. */
const VOLUME = new Map([
  ['ml', 1],
  ['l', 1000],
  ['tsp', 4.929],
  ['tbsp', 14.787],
  ['fl oz', 29.574],
  ['cup', 236.588],
]);
export const VOLUME_UNITS: readonly string[] = [...VOLUME.keys()];

/** Whether a unit holds another weight of each food. */
export const isMeasure = (unit: string) => ['cup', 'tbsp', 'tsp'].includes(plain(unit));

type Unit = string | null | undefined;
const plain = (unit: Unit) => (unit ?? '').toLowerCase();

export function unitBasis(unit: Unit): 'g' | 'ml' | null {
  return MASS.has(plain(unit)) ? 'g' : VOLUME.has(plain(unit)) ? 'ml' : null;
}

/** Returns the grams in a unit of mass, or the millilitres in a unit of volume. */
export const unitGrams = (unit: Unit): number | null =>
  MASS.get(plain(unit)) ?? VOLUME.get(plain(unit)) ?? null;

const WITHOUT_SPACE = /^(m?g|kg|ml|l|oz|lb|mcg|µg|kcal|kj|iu|%)$/i;

/** Returns the space between a number and its unit in English: "100g", but "2 tbsp". */
export const spaceBefore = (unit: string) => (WITHOUT_SPACE.test(unit) ? '' : ' ');

/** Returns a food's own units. Older rows store them as JSON. */
export function parseAltUnits(stored: unknown): AltUnit[] | null {
  if (typeof stored === 'string')
    try {
      stored = JSON.parse(stored);
    } catch {
      return null;
    }
  return Array.isArray(stored) ? stored : null;
}

const positive = (value: unknown): value is number => Number.isFinite(value) && Number(value) > 0;

export function altUnitGrams(altUnits: unknown, unit: Unit): number | null {
  if (!unit) return null;
  const known = parseAltUnits(altUnits)?.filter((one) => one?.abbr && positive(one.grams)) ?? [];
  const found =
    known.find(({ abbr }) => plain(abbr) === plain(unit)) ??
    // An entry in "scheiben" still has its weight when the food's unit is called "slice".
    (unitGrams(unit) ? undefined : known.find(({ abbr }) => isSameUnit(abbr, unit)));
  return found?.grams ?? null;
}

/** The fields of a food that convert between its units. */
export type MeasurableFood = Pick<FoodDraft, 'nutrition_basis' | 'alt_units' | 'density_g_ml'>;

/**
 * Converts an amount to grams or millilitres, whichever the food's nutrition uses. Returns null if
 * it can't be converted.
 */
export function toNutritionBasis(
  quantity: number,
  unit: Unit,
  food?: MeasurableFood | null,
): number | null {
  const factor = unitGrams(unit);
  if (factor === null) return null;
  const amount = quantity * factor;
  const basis = food?.nutrition_basis;
  if (!basis || basis === unitBasis(unit)) return amount;
  const density = food.density_g_ml;
  if (!positive(density)) return null;
  return basis === 'g' ? amount * density : basis === 'ml' ? amount / density : null;
}

/** Returns a food's density, or null. The weight of a cup tells it, but a spoon may be heaped. */
export function densityOf({ density_g_ml, alt_units }: MeasurableFood): number | null {
  if (positive(density_g_ml)) return density_g_ml;
  const cup = altUnitGrams(alt_units, 'cup');
  return cup && cup / unitGrams('cup')!;
}

function amountOf(quantity: number, unit: Unit, food?: MeasurableFood | null): number | null {
  const grams = altUnitGrams(food?.alt_units, unit);
  if (grams === null) return toNutritionBasis(quantity, unit, food);
  if (food?.nutrition_basis !== 'ml') return quantity * grams;
  return positive(food.density_g_ml) ? (quantity * grams) / food.density_g_ml : null;
}

/** Whether an amount in one unit can be converted to the other. */
export const areRelated = (one: Unit, other: Unit, food?: MeasurableFood | null): boolean =>
  plain(one) === plain(other) || [one, other].every((unit) => amountOf(1, unit, food) !== null);

type Quantity = number | string | null | undefined;

/** Returns the factor that converts nutrition from the first amount to the second. */
export function servingRatio(
  fromQuantity: Quantity,
  fromUnit: Unit,
  toQuantity: Quantity,
  toUnit: Unit,
  food?: MeasurableFood | null,
): number {
  const read = (quantity: Quantity, instead: number) => {
    const number = parseFloat(String(quantity));
    return positive(number) ? number : instead;
  };
  const from = read(fromQuantity, 100);
  const to = read(toQuantity, from);
  const fromAmount = amountOf(from, fromUnit, food);
  const toAmount = amountOf(to, toUnit, food);
  return fromAmount && toAmount !== null ? toAmount / fromAmount : to / from;
}
