import { NUTRIMENTS } from '../nutrients';
import { foldSearchText } from '../search';

/** The unit at the end of a title: "Protein (g)", "Protein [g]", "protein_g" or "Белки, г". */
const UNIT =
  /(?:\(([^)]*)\)|\[([^\]]*)\]|[_,\s]+(g|mg|mcg|[µμu]g|iu|kcal|kj|г|мг|мкг|ккал|кдж))\s*$/i;

/**
 * Returns a title in the form in which titles are compared: without case, accents, the unit and other
 * parts in brackets. "B1 (Thiamine) (mg)" becomes "b1", and "Eiweiß" is "eiweiss".
 */
export const plainTitle = (title: string) =>
  foldSearchText(title)
    .replace(UNIT, '')
    .replace(/\([^)]*\)|\[[^\]]*\]/g, '')
    .replaceAll('_', ' ')
    .trim();

/** What people call the columns of their own spreadsheet, beside the names in `OTHER_NAMES`. */
const TRANSLATED: Record<string, string[]> = {
  calories: ['calorías', 'energía', 'kalorien', 'energie', 'калории', 'энергия'],
  fat: ['grasas', 'grasa', 'fett', 'жиры'],
  'saturated-fat': ['grasas saturadas', 'gesättigte fettsäuren', 'насыщенные жиры'],
  carbohydrates: ['carbohidratos', 'hidratos de carbono', 'kohlenhydrate', 'kh', 'углеводы'],
  fiber: ['fibra', 'ballaststoffe', 'клетчатка'],
  sugars: ['azúcares', 'azúcar', 'zucker', 'сахар', 'сахара'],
  proteins: ['proteínas', 'proteína', 'eiweiß', 'белки', 'белок'],
  sodium: ['sodio', 'natrium', 'натрий'],
  salt: ['sal', 'salz', 'соль'],
};

const OTHER_NAMES: Record<string, string[]> = {
  calories: ['energy', 'kcal'],
  fat: ['total fat'],
  'saturated-fat': ['saturated'],
  'trans-fat': ['trans-fats', 'trans fats'],
  'polyunsaturated-fat': ['polyunsaturated'],
  'monounsaturated-fat': ['monounsaturated'],
  carbohydrates: ['carbohydrates', 'carbohydrate', 'total carbohydrate', 'total carbohydrates'],
  fiber: ['dietary fiber', 'fibre'],
  sugars: ['sugar'],
  proteins: ['proteins'],
  b1: ['b1'],
  b2: ['b2'],
  b3: ['b3'],
  b6: ['b6'],
  b9: ['b9'],
  b12: ['b12'],
};
const IDS = new Map(
  NUTRIMENTS.flatMap(({ id, english }) =>
    [english, ...(OTHER_NAMES[id] ?? []), ...(TRANSLATED[id] ?? [])].map(
      (name) => [plainTitle(name), id] as const,
    ),
  ),
);

const MICROGRAMS: Record<string, number> = {
  ...{ g: 1e6, mg: 1e3, mcg: 1, µg: 1, μg: 1, ug: 1 },
  ...{ г: 1e6, мг: 1e3, мкг: 1 },
};
/** The amount of one international unit, which differs between vitamins. */
const IU_MICROGRAMS: Record<string, number> = {
  'vitamin-a': 0.3,
  'vitamin-d': 0.025,
  'vitamin-e': 670,
};

export interface NutrientColumn {
  id: string;
  /** The factor that converts a value to the nutrient's own unit. */
  factor: number;
}

/**
 * Returns which nutrient a column contains. Returns undefined if it isn't one, or if its values
 * can't be converted.
 */
export function nutrientColumn(title: string): NutrientColumn | undefined {
  const id = IDS.get(plainTitle(title));
  if (!id) return undefined;
  const own = NUTRIMENTS.find((one) => one.id === id)!.unit;
  const said = UNIT.exec(title)?.slice(1).find(Boolean)?.trim().toLowerCase();
  if (id === 'calories') return { id, factor: /^(kj|кдж)$/.test(said ?? '') ? 1 / 4.184 : 1 };
  const from = said === 'iu' ? IU_MICROGRAMS[id] : MICROGRAMS[said ?? ''];
  if (said === 'iu' && !from) return undefined;
  return { id, factor: from ? from / (MICROGRAMS[own] ?? from) : 1 };
}
