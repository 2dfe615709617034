import { readNumber, roundTo, toNumber } from '../arithmetic';
import { Nutrition } from '../nutrition';
import type { AltUnit, NutritionMap } from '../records';
import { unitOfWord } from '../unit-words';
import { isMeasure } from '../units';
import { lookupOffUnit } from './off-units';
import type { FoundFood } from './found-food';

/** A record of Open Food Facts. Everybody can edit it, so any field may contain anything. */
export type OffProduct = Record<string, unknown>;

/**
 * What a record says about a product's nutrition. The food that is made from it doesn't contain
 * this any more.
 */
export interface OffNutritionInfo {
  /** The nutrients that have a value. */
  present: string[];
  /** Whether the record has only values for the prepared product, for example with water or milk. */
  preparedOnly: boolean;
  prepared: {
    nutrition: NutritionMap;
    present: string[];
    portion: number;
    unit: 'g' | 'ml';
  } | null;
  /** Whether this comes from the whole record and not from a search result. */
  full: boolean;
}

/** For each nutrient its name in Open Food Facts, and the factor that turns grams into the app's unit. */
const OFF_NUTRIENT_KEYS: Record<string, [key: string, factor?: number]> = {
  kilojoules: ['energy'],
  fat: ['fat'],
  'saturated-fat': ['saturated-fat'],
  'trans-fat': ['trans-fat'],
  'polyunsaturated-fat': ['polyunsaturated-fat'],
  'monounsaturated-fat': ['monounsaturated-fat'],
  carbohydrates: ['carbohydrates'],
  sugars: ['sugars'],
  'added-sugars': ['added-sugars'],
  fiber: ['fiber'],
  proteins: ['proteins'],
  salt: ['salt'],
  sodium: ['sodium', 1000],
  potassium: ['potassium', 1000],
  cholesterol: ['cholesterol', 1000],
  caffeine: ['caffeine', 1000],
  alcohol: ['alcohol'],
  calcium: ['calcium', 1000],
  iron: ['iron', 1000],
  magnesium: ['magnesium', 1000],
  'vitamin-c': ['vitamin-c', 1000],
  'vitamin-a': ['vitamin-a', 1e6],
  'vitamin-d': ['vitamin-d', 1e6],
  'vitamin-e': ['vitamin-e', 1000],
  'vitamin-k': ['vitamin-k', 1e6],
  b1: ['vitamin-b1', 1000],
  b2: ['vitamin-b2', 1000],
  b3: ['vitamin-pp', 1000],
  b6: ['vitamin-b6', 1000],
  b9: ['vitamin-b9', 1e6],
  b12: ['vitamin-b12', 1e6],
  zinc: ['zinc', 1000],
  phosphorus: ['phosphorus', 1000],
};

const isGiven = (value: unknown) => value != null && value !== '';
const textOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '');

/** Returns the product's name in the person's language, or else in any. */
export function pickOffProductName(product: OffProduct | null | undefined, language = ''): string {
  if (!product || typeof product !== 'object') return '';
  const user = language.toLowerCase();
  const own = textOf(product.lang || product.lc).toLowerCase();
  const isPreferred = user && user !== 'en';
  for (const field of ['product_name', 'generic_name']) {
    const otherLanguages = Object.keys(product)
      .filter((key) => new RegExp(`^${field}_[a-z]{2}$`).test(key))
      .sort();
    const fields = [
      ...(isPreferred ? [`${field}_${user}`] : []),
      field,
      ...[user, own, 'en'].filter(Boolean).map((code) => `${field}_${code}`),
      ...otherLanguages,
    ];
    const name = fields.map((key) => textOf(product[key])).find(Boolean);
    if (name) return name;
  }
  return '';
}

/** Reads the values whose keys have the same ending, such as "fat_100g" or "fat_prepared_100g". */
function readNutrition(nutriments: Record<string, unknown>, middle: string, suffix: string) {
  const isRough = (key: string) => nutriments[`${key}${middle}_modifier`] === '~';
  const stated = (key: string) => nutriments[`${key}${middle}${suffix}`];
  const isThere = (key: string) => !isRough(key) && isGiven(stated(key));
  const value = (key: string) => (isThere(key) ? toNumber(stated(key)) : 0);

  const present = Object.entries(OFF_NUTRIENT_KEYS)
    .filter(([, [key]]) => isThere(key))
    .map(([id]) => id);
  if (isThere('energy-kcal') || isThere('energy')) present.unshift('calories');
  if (present.includes('salt') !== present.includes('sodium'))
    present.push(present.includes('salt') ? 'sodium' : 'salt');

  const calories = value('energy-kcal') || Nutrition.kjToKcal(toNumber(stated('energy')));
  const amounts = Object.entries(OFF_NUTRIENT_KEYS).map(([id, [key, factor = 1]]) => [
    id,
    value(key) * factor,
  ]);
  const nutrition: NutritionMap = {
    calories: roundTo(calories, 1),
    ...Object.fromEntries(amounts),
  };
  return { present, nutrition: Nutrition.deriveSodiumSalt(nutrition) };
}

function preparedOf(product: OffProduct, nutriments: Record<string, unknown>) {
  const { present, nutrition } = readNutrition(nutriments, '_prepared', '_100g');
  if (!present.length) return null;
  const isLiquid = textOf(product.nutrition_data_prepared_per).toLowerCase() === '100ml';
  return { nutrition, present, portion: 100, unit: isLiquid ? ('ml' as const) : ('g' as const) };
}

function basisOf(product: OffProduct): 'g' | 'ml' | null {
  const stated = textOf(product.nutrition_data_per).toLowerCase();
  if (stated === '100g') return 'g';
  if (stated === '100ml') return 'ml';
  const unit = textOf(product.serving_quantity_unit).toLowerCase();
  return /^k?g$/.test(unit) ? 'g' : /^m?l$/.test(unit) ? 'ml' : null;
}

/** Whether a record states the weight of a serving, and not its volume as in "1 cup (240 ml)". */
function isWeighed({ serving_size, serving_quantity_unit }: OffProduct): boolean {
  const unit = textOf(serving_quantity_unit);
  if (unit) return lookupOffUnit(unit)?.standard === 'g';
  const words = textOf(serving_size).match(/(?<=\d\s*)\p{L}+/gu) ?? [];
  return words.some((word) => lookupOffUnit(word)?.standard === 'g');
}

/** What is added to a serving, as in "30 g with 1/2 cup of milk", isn't part of its weight. */
const ADDED = /(\+|(?<!\p{L})(with|mit|avec|con|с)(?!\p{L})).*/iu;
/** "2 x 25 g slices" are two slices. */
const EACH = /\s*[x×]\s*[\d.,]+\s*(g|ml|г|мл)(?!\p{L})/giu;
/** A number, and the words up to the next one. */
const COUNTED = /([\d¼-¾⅐-⅞][\d\s.,/⁄¼-¾⅐-⅞-]*)(\p{L}[\p{L}\s.'’-]*)/gu;
/** What may stand between a number and the thing that is counted, as in "1 large egg". */
const SIZE =
  /^((large|medium|small|gro(ß|ss)|klein|mittler|grand|petit)(e[rs]?|es)?|(of|de)( an?| the)?)\s+/i;
const LINKS = /^(of|de|di|from|per|von|aus|из)$/;

/** Finds the unit in words such as "slices of bread", "gehäufte EL" or "galletas". */
function unitIn(words: string): string {
  const called = words.replace(SIZE, '').toLowerCase().trim();
  // This spoon is smaller than one for soup.
  if (/^cucharadas? de postre/.test(called)) return called;
  const all = called.split(/\s+/).filter((word) => /\p{L}/u.test(word));
  const link = all.findIndex((word) => LINKS.test(word));
  const phrases = all
    .slice(0, link < 0 ? undefined : link)
    .flatMap((_, at) => [3, 2, 1].map((length) => all.slice(at, at + length).join(' ')));
  return phrases.find(unitOfWord) ?? all[0]!;
}

/**
 * Reads "2 slices (90 g)" as a slice of 45 g, and "30 g (3/4 cup)" as a cup of 40 g. Other units of
 * weight and volume don't count. Of "1 serving (2 slices)" both are taken.
 */
function servingUnits(product: OffProduct): AltUnit[] | null {
  const size = textOf(product.serving_size).replace(ADDED, '').replace(EACH, '');
  const units = [...size.matchAll(COUNTED)].flatMap(([, count, words]) => {
    const called = unitIn(words!);
    const unit = unitOfWord(called) ?? '';
    const isOwn = isMeasure(unit) ? isWeighed(product) : unit || !lookupOffUnit(called);
    const [first = ''] = words!.split(/\s/);
    // "330 ml can" is one can. In "1-1/2 cups" nothing is subtracted.
    const isOne = unit && !unitOfWord(first) && lookupOffUnit(first);
    const number = isOne ? 1 : readNumber(count!.replace(/-(?=\d+[/⁄])/, ' '));
    const grams = roundTo(toNumber(product.serving_quantity) / number, 2);
    if (!isOwn || called === 'x' || !(grams > 0 && grams < Infinity)) return [];
    return [{ abbr: isMeasure(unit) ? unit : called, grams, isWhole: unit === 'serving' }];
  });
  const found = [false, true].flatMap(
    (whole) => units.find(({ isWhole }) => isWhole === whole) ?? [],
  );
  return found.length ? found.map(({ abbr, grams }) => ({ abbr, grams })) : null;
}

const first = (value: unknown) => (Array.isArray(value) ? value[0] : undefined);
const brandOf = ({ brands }: OffProduct) =>
  String((Array.isArray(brands) ? brands[0] : String(brands ?? '').split(',')[0]) ?? '').trim();

interface Wishes {
  language: string;
  /** Whether to use one serving, if the record says how much that is, instead of 100 g. */
  perServing: boolean;
  full?: boolean;
}

/** Returns the food that a record describes, or null if it has no name. */
export function mapOffProduct(
  product: OffProduct | null | undefined,
  { language, perServing, full = false }: Wishes,
): { food: FoundFood; info: OffNutritionInfo } | null {
  const name = pickOffProductName(product, language);
  if (!product || !name) return null;
  const nutriments = (product.nutriments ?? {}) as Record<string, unknown>;
  const size = toNumber(product.serving_quantity);
  const hasServing =
    size > 0 && (nutriments['energy-kcal_serving'] ?? nutriments.energy_serving) != null;
  const isServing = perServing && hasServing;
  const suffix = isServing ? '_serving' : '_100g';
  const { present, nutrition } = readNutrition(nutriments, '', suffix);
  const preparedOnly =
    !present.length &&
    Object.entries(nutriments).some(
      ([key, value]) => key.endsWith(`_prepared${suffix}`) && isGiven(value),
    );
  const pictures = ['front_display', 'front', '', 'front_small'].map(
    (kind) => product[kind ? `image_${kind}_url` : 'image_url'],
  );
  const food: FoundFood = {
    name,
    brand: brandOf(product),
    barcode: String(product.code || product._id || product.id || ''),
    portion: isServing ? size : 100,
    unit: (isServing && textOf(product.serving_quantity_unit)) || 'g',
    quantity: 1,
    imgUrl: pictures.map(textOf).find(Boolean) ?? '',
    categories: [],
    nutrition_basis: basisOf(product),
    alt_units: servingUnits(product),
    completeness: typeof product.completeness === 'number' ? product.completeness : null,
    nutriscore: textOf(product.nutriscore_grade || product.nutrition_grades).toLowerCase() || null,
    nova: typeof product.nova_group === 'number' ? product.nova_group : null,
    originTag:
      textOf(first(product.origins_tags) ?? first(product.manufacturing_places_tags)) || null,
    nutrition,
  };
  const prepared = preparedOnly ? preparedOf(product, nutriments) : null;
  return { food, info: { present, preparedOnly, prepared, full } };
}

interface OffAnswer {
  status?: unknown;
  product?: OffProduct;
}
export const isOffProductFound = (answer: OffAnswer | null | undefined): answer is OffAnswer =>
  answer?.status === 1 || String(answer?.status ?? '').startsWith('success') || !!answer?.product;
