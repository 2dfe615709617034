import { knownUnit } from './amount-said';
import { lookupOffUnit } from './food-sources/off-units';
import { NUTRIMENTS } from './nutrients';
import { foldSearchText } from './search';

/** The unit behind a title: "protein_g", "Белки, г" and "Brennwert in kcal". */
const LAST_WORD =
  /^(.+?)(?:[\s_,;/]+(g|gr|mc?g|[µu]g|ml|oz|iu|kcal|kj|%|мк?г|г|гр|мл|ккал|кдж)|[\s_,]+(?:in|en|в) (\p{L}+))$/u;
/** "kcal/100 g", "Kalorien (pro 100 g)" and "ккал на 100 г". */
const PER_100 =
  /[\s/([]*(?:pro|je|per|por|cada|pour|на|в)?[\s/]*100(?!\d) ?(?:(?:g|ml|г|мл)\p{L}*)?[\s)\]]*/u;
/** "Calories per serving", "kcal/Stück" and "Калорий в 1 шт". */
const PER_SERVING =
  /[\s/([]+(?:(?:per|a|pro|je|por|par|на|за|в) |(?<=\/ ?))(?:1 )?(serving|portion|porcion|racion|порци[юи])[\s.)\]]*$/u;
const PER_PIECE =
  /[\s/([]+(?:each|(?:(?:per|a|pro|je|por|par|за|в|на) |(?<=\/ ?))(?:1 )?(?:piece|pc|unit|item|stuck|stk|st|einheit|unidad|ud|pieza|unite|шт|штук[уе]))[\s.)\]]*$/u;
/** Words that don't change what a column contains: "davon Zucker", "Total Fat", "Ккал всего", "Grams eaten". */
const PLAIN_WORDS =
  /^(davon|of which|dont|de l[ao]s cuales|в т ?ч|в том числе|из них) | (total(es)?|gesamt|insgesamt|всего|итого|eaten|consumed|gegessen|aprox|approx|примерно)$|^((total(es)?|sum(me|a)?|somme|gesamt|всего|итого|сумма|общая) |gesamt(?=kalorien|energie))/g;

export interface TitleParts {
  /** The title without its unit, in the form in which titles are compared. */
  name: string;
  /** The unit that the title states, as it stands there. A title may be nothing else: "Gramm". */
  unit: string;
  /** Whether the values are for 100 g or 100 ml. */
  isPer100: boolean;
  /** What else the values are for. */
  per?: 'serving' | 'piece';
}

/** "Alcohol (units)" has a unit, too, although nobody can convert it. */
const isUnit = (word: string) => !!lookupOffUnit(word) || !!knownUnit(word) || word === 'units';

/** Returns a title without unit in the form in which titles are compared. */
export const plainTitle = (title: string) =>
  foldSearchText(title)
    .replaceAll('’', "'")
    .replace(/[\s._-]+/g, ' ')
    .trim();

/**
 * Divides a title such as "Menge (g)". "B1 (Thiamine) (mg)" is "b1" in mg, "Eiweiß" is "eiweiss",
 * "saturated-fat" and "saturatedFat" are "saturated fat", and "Food / Drink" is "food".
 */
export function partsOfTitle(title: string): TitleParts {
  const text = foldSearchText(title.replace(/([a-z]{2})([A-Z][a-z])/g, '$1 $2')).replace('μ', 'µ');
  const per = PER_SERVING.test(text) ? 'serving' : PER_PIECE.test(text) ? 'piece' : undefined;
  // Of "(kcal/100 g)" the first bracket is left.
  const whole = text
    .replace(PER_SERVING, '')
    .replace(PER_PIECE, '')
    .replace(PER_100, ' ')
    .replace(/[([][^)\]]*$/, '$&)')
    .trim();
  const notes = [...whole.matchAll(/[([]\s*(?:in |en |в )?([^)\]]*?)[.\s]*[)\]]/g)].map(
    ([, note]) => note!,
  );
  const bare = plainTitle(whole.replace(/\([^)]*\)|\[[^\]]*\]/g, '')).replace(PLAIN_WORDS, '');
  const [, before = bare, symbol, word = ''] = LAST_WORD.exec(bare) ?? [];
  const last = symbol ?? (isUnit(word) ? word : '');
  const name = (last ? before : bare).replace(/ ?(\/| (&|and|und|y|et|и) ).*/, '');
  const unit = notes.findLast(isUnit) ?? (last || (isUnit(name) ? name : ''));
  return { name, unit, isPer100: PER_100.test(text), per };
}

/** What people call the nutrients in their own tables, beside the names that the app exports. */
const NUTRIENT_NAMES: Record<string, string[]> = {
  calories: [
    'energy|calories|k?cals?|kj|calorie count',
    'Kalorien|Energie|Energiewert|Brennwert',
    'calorías|energía|valor (energético|calórico)',
    'énergie|valeur énergétique',
    'калори(и|й|йность)|энергия|энерг(етическая)? ценность|энергоценность|ккал|кдж|к',
  ],
  fat: ['fats?|f', 'Fette?', 'grasas?', 'lipides|lip|matières grasses|graisses|gras', 'жиры?|ж'],
  'saturated-fat': [
    'saturate(s|d|d fats?)|sat fats?',
    '(gesättigte|ges) (Fettsäuren|Fette?)|gesättigt',
    '(grasas? )?saturadas?|ácidos grasos saturados',
    '(acides gras |graisses )?saturée?s',
    'насыщенные( жиры| жирные кислоты)?|нжк',
  ],
  'trans-fat': ['trans( fats?)?', 'Transfette?|Transfettsäuren', 'grasas? trans', 'трансжиры'],
  'polyunsaturated-fat': [
    'polyunsaturate(s|d|d fats?)',
    'mehrfach ungesättigte (Fettsäuren|Fette)',
    '(grasas? )?poliinsaturadas?',
    'полиненасыщенные( жиры)?',
  ],
  'monounsaturated-fat': [
    'monounsaturate(s|d|d fats?)',
    'einfach ungesättigte (Fettsäuren|Fette)',
    '(grasas? )?monoinsaturadas?',
    'мононенасыщенные( жиры)?',
  ],
  cholesterol: ['Cholesterin', 'colesterol', 'cholestérol', 'холестерин'],
  sodium: ['Natrium', 'sodio', 'натрий'],
  salt: ['Salz', 'sal', 'sel', 'соль'],
  carbohydrates: [
    'carbs?|carbohydrates?',
    'Kohlen?hydrate|KH',
    'carbohidratos|hidratos( de carbono)?|hc|h de c|carbos',
    'glucides|gluc',
    'углеводы?|угл|у',
  ],
  fiber: [
    '(dietary )?fib(er|re)s?',
    'Ballaststoffe?',
    'fibras?( (alimentaria|dietética))?',
    'fibres alimentaires',
    'клетчатка|(пищевые )?волокна',
  ],
  sugars: ['sugars?', 'Zucker', 'azúcar(es)?', 'sucres?', 'сахара?'],
  'added-sugars': [
    'added sugars?',
    'zugesetzter Zucker',
    'azúcar(es)? añadidos?',
    'sucres ajoutés',
    'добавленный сахар',
  ],
  proteins: [
    'proteins?|prot',
    'Eiweiße?|EW|Proteine',
    'proteínas?',
    'prot(éine|ide)s?',
    'бел(ки|ок)|б',
  ],
  calcium: ['Kalzium', 'calcio', 'кальций'],
  iron: ['Eisen', 'hierro', 'fer', 'железо'],
  potassium: ['Kalium', 'potasio', 'калий'],
  b9: ['folate|folic acid', 'Folsäure|Folat', '(ácido )?f[oó]l(ico|ato)', 'фолиевая кислота'],
  magnesium: ['magnesio', 'магний'],
  zinc: ['Zink', 'цинк'],
  phosphorus: ['Phosphor', 'fósforo', 'phosphore', 'фосфор'],
  caffeine: ['Koffein', 'cafeína', 'caféine', 'кофеин'],
  alcohol: ['Alkohol', 'alcool', 'алкоголь'],
};
const NUTRIENTS = NUTRIMENTS.map(({ id, english }) => {
  const names = [
    id.replaceAll('-', ' '),
    plainTitle(english.replace(/ \(.*/, '')),
    ...(NUTRIENT_NAMES[id] ?? []),
  ];
  return { id, names: new RegExp(`^(${foldSearchText(names.join('|'))})$`) };
});

/** "Vitamina C" and "Витамин С" are vitamin C, and "B12" is also called a vitamin. */
const vitaminOf = (name: string) =>
  name
    .replace(/^(vitamin[ae]?|vit|витамин|вит) /, 'vitamin ')
    .replace(/ [авсекд]\d*$/, (letter) =>
      letter.replace(/\p{L}/u, (one) => 'abcekd'['авсекд'.indexOf(one)]!),
    )
    .replace(/^vitamin (?=b\d)/, '');

const MICROGRAMS: Record<string, number> = { g: 1e6, mg: 1e3, mcg: 1 };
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
  /** Whether the values are for 100 g or 100 ml. */
  isPer100: boolean;
  /** What else the values are for. */
  per?: 'serving' | 'piece';
}

/** Returns the factor that converts a nutrient from a unit to its own, if that is possible. */
export function unitFactor(said: string, id: string): number | undefined {
  if (!said) return 1;
  const own = NUTRIMENTS.find((one) => one.id === id)?.unit ?? '';
  const { standard, factor = 1 } = lookupOffUnit(said) ?? {};
  if (standard === 'kj') return { kcal: factor / 4.184, kJ: factor }[own];
  const micrograms = standard === 'iu' ? IU_MICROGRAMS[id] : standard === 'g' && factor * 1e6;
  return micrograms ? micrograms / (MICROGRAMS[own] ?? NaN) || undefined : undefined;
}

/**
 * Returns which nutrient a column contains. Returns undefined if it isn't one, or if its values
 * can't be converted, such as "Fat (%)".
 */
export function nutrientColumn(title: string): NutrientColumn | undefined {
  const { name, unit, isPer100, per } = partsOfTitle(title);
  const called = vitaminOf(name);
  const found = NUTRIENTS.find(({ names }) => names.test(called));
  const factor = found && unitFactor(unit, found.id);
  return factor ? { id: found.id, factor, isPer100, per } : undefined;
}
