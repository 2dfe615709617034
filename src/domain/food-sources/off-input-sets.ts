/*
 * Chooses the best value for each nutrient from sets that may contradict each other, and writes
 * the result under flat keys such as `fat_100g`. `reduceOffInputSets` ranks the sets, and the best
 * one fixes the preparation and whether the result is for 100 g or 100 ml. Later sets then only
 * fill gaps. `readEntry` converts the unit and the amount of a value before it is stored.
 * `offNutrimentsFromInputSets` starts from the sets as sold and drops estimates after the merging.
 */
import {
  isRelative,
  lookupOffUnit,
  normaliseOffNutrientUnit,
  standardQuantity,
  type NutrientEntry,
} from './off-units';

/*
 * The newest records of Open Food Facts have several sets of nutrition values: as sold or prepared,
 * from the manufacturer or estimated, for 100 g or for a serving. This module combines them into
 * one for 100 g or ml.
 */

interface SentEntry extends NutrientEntry {
  value_string?: string;
  value_computed?: number;
}
export interface InputSet {
  preparation?: string;
  source?: string;
  per?: string;
  per_quantity?: number | string | null;
  per_unit?: string;
  nutrients?: Record<string, SentEntry> | null;
}
interface Decided extends NutrientEntry {
  source?: string;
}
interface Reduced {
  preparation?: string;
  per?: '100g' | '100ml';
  /** A nutrient is null if its best value can't be read. Then no other set may provide it. */
  nutrients: Map<string, Decided | null>;
}

const PREPARATIONS = ['prepared', 'as_sold'];
const SOURCES = ['manufacturer', 'packaging', 'usda', 'estimate'];
const PERS = ['100g', '100ml', '1l', '1kg', 'serving'];
/**
 * What is unknown or missing ranks behind everything in the list.
 */
const rank = (order: string[], value?: string) =>
  order.includes(value!) ? order.indexOf(value!) : order.length;

const quantityOf = ({ per_quantity, per_unit }: InputSet) =>
  standardQuantity(Number(per_quantity), per_unit);
/** Whether a set says for which amount it is. One for "one serving" doesn't. */
const isMeasured = (set: InputSet) =>
  set.per_quantity != null && set.per_quantity !== '' && !(quantityOf(set) < 5);

/**
 * 3 g for 30 g become 10 g for 100 g. A missing value counts as 0 when it is converted. If no
 * quantity can be worked out, the result is null and the nutrient counts as unreadable.
 */
function per100(entry: NutrientEntry, set: InputSet, per?: string): NutrientEntry | null {
  if (set.per === per) return entry;
  const quantity = quantityOf(set);
  return quantity ? { ...entry, value: ((entry.value ?? 0) * 100) / quantity } : null;
}

function readEntry(sent: SentEntry, key: string, set: InputSet, per?: string): Decided | null {
  const { value_string: _, value_computed, ...entry } = sent;
  // A computed value is used only if none is stated, and it is marked "~" unless it has a modifier
  // already.
  const isComputed = entry.value == null && value_computed != null;
  const stated = isComputed ? value_computed : entry.value;
  const value = stated == null ? undefined : Number(stated);
  if (value !== undefined && !Number.isFinite(value)) return null;
  const modifier = entry.modifier ?? (isComputed ? '~' : undefined);
  const normal = normaliseOffNutrientUnit({ ...entry, value, modifier }, key);
  const scaled = normal && per100(normal, set, per);
  return scaled && { ...scaled, source: set.source };
}

export function reduceOffInputSets(sets: readonly InputSet[]): Reduced {
  // The copy is needed because `sort` changes its array. After filtering, the first set is the
  // best one that is measured.
  const ordered = [...sets]
    .sort(
      (one, other) =>
        rank(PREPARATIONS, one.preparation) - rank(PREPARATIONS, other.preparation) ||
        rank(SOURCES, one.source) - rank(SOURCES, other.source) ||
        rank(PERS, one.per) - rank(PERS, other.per),
    )
    .filter(isMeasured);
  const nutrients: Reduced['nutrients'] = new Map();
  const [first] = ordered;
  if (!first) return { nutrients };
  const { preparation, per_unit } = first;
  const standard = lookupOffUnit(per_unit)?.standard ?? 'g';
  const per = standard === 'g' ? '100g' : standard === 'ml' ? '100ml' : undefined;

  for (const set of ordered) {
    // Values of dry soup and of cooked soup must not be mixed, so sets with another preparation
    // than the first are passed over.
    if (set.preparation !== preparation || !set.nutrients) continue;
    for (const key of Object.keys(set.nutrients).sort())
      if (key !== 'energy' && !nutrients.has(key))
        nutrients.set(key, readEntry(set.nutrients[key]!, key, set, per));
    // "energy" is never copied from a set but derived, with kilojoules before kilocalories. This
    // is repeated after each set used, since a later one may add the first energy value.
    const energy = [nutrients.get('energy-kj'), nutrients.get('energy-kcal')].find(
      (entry) => entry?.value !== undefined,
    );
    if (energy) nutrients.set('energy', normaliseOffNutrientUnit(energy, 'energy'));
  }
  return { preparation, per, nutrients };
}

/** Rounds to significant digits. Exact halves are rounded to the even digit. */
export function roundSignificant(value: number, count: number): number {
  if (!Number.isFinite(value) || !value || Math.abs(value) >= 1e21) return value;
  // A hundred decimals keep the value as it is really stored, and give `rest` and `half` the same
  // length, so that comparing them as text is right. For 0.125 and 2 digits, `significant` is 12
  // and `rest` equals `half`. 12 is even, so it stays and becomes 12e-2.
  const [mantissa = '', exponent] = Math.abs(value).toExponential(100).split('e');
  const digits = mantissa.replace('.', '');
  const significant = BigInt(digits.slice(0, count));
  const rest = digits.slice(count);
  const half = '5'.padEnd(rest.length, '0');
  const isUp = rest > half || (rest === half && significant % 2n === 1n);
  return (
    Math.sign(value) *
    Number(`${isUp ? significant + 1n : significant}e${Number(exponent) - count + 1}`)
  );
}

/**
 * Returns the values of the product as sold, under the keys of older records. Returns null if there
 * are none.
 */
export function offNutrimentsFromInputSets(
  nutrition: { input_sets?: unknown } | null | undefined,
  servingQuantity: unknown,
): { nutriments: Record<string, unknown>; per: '100g' | '100ml' } | null {
  const sets = Array.isArray(nutrition?.input_sets) ? (nutrition.input_sets as InputSet[]) : [];
  const { per, nutrients } = reduceOffInputSets(
    sets.filter(({ preparation }) => preparation === 'as_sold'),
  );
  const serving = Number(servingQuantity);
  const nutriments: Record<string, unknown> = {};
  for (const [key, entry] of nutrients) {
    if (!entry || (entry.source === 'estimate' && key !== 'added-sugars')) continue;
    // 15 digits remove the noise of floating point, such as in 0.30000000000000004.
    const value = entry.value === undefined ? undefined : roundSignificant(entry.value, 15);
    nutriments[key] = value;
    nutriments[`${key}_100g`] = value ?? 0;
    nutriments[`${key}_unit`] = entry.unit;
    if (entry.modifier) nutriments[`${key}_modifier`] = entry.modifier;
    // A relative value is the same for any amount, so it isn't scaled. Others are: 10 g for 100 g
    // and a serving of 30 give 3 g. Without a usable serving size nothing is written for them.
    if (isRelative(key)) nutriments[`${key}_serving`] = value ?? 0;
    else if (serving > 0)
      nutriments[`${key}_serving`] = roundSignificant(((value ?? 0) / 100) * serving, 3);
  }
  return Object.keys(nutriments).length ? { nutriments, per: per ?? '100g' } : null;
}
