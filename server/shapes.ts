/*
 * Maps the fields of four kinds of record to readers that check and convert one sent value each.
 * Foods and meals spread a common set of readers and add their own, while activities and fasts
 * list theirs in full. A second table gives the values with which a new record starts. It takes
 * its keys from the first, so a kind added there needs an entry in both before the code compiles.
 */
import {
  date,
  flag,
  list,
  maybe,
  moment,
  number,
  oneOf,
  record,
  text,
  whole,
  type Reader,
} from './input';

const nutrition: Reader<Record<string, unknown>> = (value, name) =>
  Object.fromEntries(
    Object.entries(record(value, name)).flatMap<[string, unknown]>(([nutrient, amount]) => {
      // This key holds a record, not an amount, so it must not reach the number reader below.
      if (nutrient === '_derived') return [[nutrient, record(amount, nutrient)]];
      const known = maybe(number)(amount, nutrient);
      // An unknown amount drops its nutrient instead of being stored as null.
      return known === null ? [] : [[nutrient, known]];
    }),
  );

/**
 * A unit without a name or a positive, finite weight is dropped and doesn't fail the whole list.
 * For example, { abbr: ' cup ', grams: '240' } becomes { abbr: 'cup', grams: 240 }.
 */
const altUnits: Reader<unknown[]> = (value, name) =>
  list(record)(value, name)
    .map(({ abbr, grams }) => ({ abbr: String(abbr ?? '').trim(), grams: Number(grams) }))
    .filter(({ abbr, grams }) => abbr && grams > 0 && Number.isFinite(grams));

/**
 * Trims before it cuts, so that spaces at the start don't use up the length. Longer text is
 * shortened, not refused.
 */
const upTo =
  (length: number): Reader<string> =>
  (value, name) =>
    text(value, name).trim().slice(0, length);

const catalogue = {
  name: text,
  nutrition,
  portion: maybe(number),
  unit: maybe(text),
  img_url: maybe(text),
  notes: maybe(text),
  favorite: flag,
  usage_count: whole,
  last_used_at: maybe(date),
  source_app: maybe(text),
  source_external_id: maybe(text),
  source_url: maybe(text),
};

/** The fields that the server stores of each record. All others are dropped. */
export const recordShapes = {
  foods: {
    ...catalogue,
    brand: maybe(text),
    barcode: maybe(text),
    category: maybe(text),
    categories: maybe(list(text)),
    nutrition_basis: maybe(oneOf('g', 'ml')),
    alt_units: maybe(altUnits),
    density_g_ml: maybe(number),
  },
  meals: {
    ...catalogue,
    items: list(record),
    categories: maybe(list(text)),
    is_recipe: flag,
    servings: maybe((value, name) => Math.max(1, Math.trunc(number(value, name)))),
    import_warnings: maybe(list(text)),
  },
  activity: {
    date,
    name: upTo(80),
    kcal: whole,
    duration_min: maybe(whole),
    distance: maybe(upTo(40)),
    source: maybe(oneOf('compendium', 'manual_form', 'ai_estimated', 'user_stated')),
    met: maybe((value, name) => Math.min(25, Math.max(0, number(value, name)))),
    is_template: flag,
  },
  fasts: {
    start_at: moment,
    end_at: maybe(moment),
    goal_hours: number,
    notes: maybe(text),
  },
} satisfies Record<string, Record<string, Reader<unknown>>>;

export type RecordTable = keyof typeof recordShapes;

/** The fields of a new record that were not sent. */
export const blankRecords: Record<RecordTable, Record<string, unknown>> = {
  foods: { name: '', nutrition: {}, portion: 100, unit: 'g', favorite: 0, usage_count: 0 },
  meals: {
    name: '',
    items: [],
    nutrition: {},
    portion: 100,
    unit: 'g',
    is_recipe: 0,
    favorite: 0,
    usage_count: 0,
  },
  activity: {
    name: '',
    kcal: 0,
    duration_min: null,
    distance: null,
    source: 'manual_form',
    met: null,
    is_template: 0,
  },
  fasts: { end_at: null, goal_hours: 16, notes: null },
};
