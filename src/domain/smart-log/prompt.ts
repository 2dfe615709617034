/*
 * Builds the text that tells a model how to split a sentence about food and drink into the JSON
 * that `readAnswer` can read. The worked examples are typed as `ParsedItem` and turned into text
 * once, when the module loads. `buildSmartLogPrompt` puts them after the rules and fills in what
 * differs from person to person: the names of the meals, the water containers and the size of a
 * pint. Nothing is sent or stored here; the result is a plain string.
 */
import type { WaterContainer } from '../records';
import type { ParsedItem, ParseResult } from './answer';

/**
 * The defaults are the values that `itemOf` falls back to when an answer leaves a field out. The
 * order of the keys here is also their order in the JSON of the examples.
 */
const item = (
  name: string,
  quantity = 1,
  unit: string | null = null,
  kind: ParsedItem['kind'] = 'food',
): ParsedItem => ({ name, quantity, unit, kind });

/**
 * A row is the sentence, the meal or null, and then as many items as the sentence has. Some rows
 * pin down a rule that is easy to miss: "ein Pfund Brot" is already converted to 500 g, "Brot"
 * stays untranslated although its unit becomes "slice", and for "yesterday" the name is the meal
 * to repeat.
 */
const EXAMPLES: readonly [said: string, meal: string | null, ...items: ParsedItem[]][] = [
  ['for breakfast I had 2 eggs and toast', 'Breakfast', item('eggs', 2), item('toast', 1, 'slice')],
  [
    'for lunch I had my chicken caesar salad meal',
    'Lunch',
    item('chicken caesar salad', 1, null, 'meal'),
  ],
  [
    'made my pasta carbonara recipe for dinner',
    'Dinner',
    item('pasta carbonara', 1, null, 'recipe'),
  ],
  ['same as yesterday for lunch', 'Lunch', item('Lunch', 1, null, 'yesterday')],
  [
    'had my pre-workout meal and a banana',
    null,
    item('pre-workout', 1, null, 'meal'),
    item('banana'),
  ],
  ['zum Frühstück zwei Scheiben Brot', 'Breakfast', item('Brot', 2, 'slice')],
  ['ein Pfund Brot', null, item('Brot', 500, 'g')],
  ['drank a glass of water', null, item('glass', 1, 'glass', 'water')],
  ['500ml of water', null, item('water', 500, 'ml', 'water')],
  ['had my protein shaker', null, item('protein shaker', 1, 'protein shaker', 'water')],
];
const examples = EXAMPLES.map(([said, meal, ...items]) => {
  // The type ties the examples to the form that `readAnswer` returns, so a renamed field fails to
  // compile instead of teaching the model an outdated shape.
  const answer: ParseResult = { meal, items };
  return `Input: "${said}"\nOutput: ${JSON.stringify(answer)}`;
}).join('\n');

/** Tells a model which amounts it has to convert itself, because the app doesn't know their names. */
export const fixedSizes = (pint: number) =>
  `Convert every other unit of a fixed size to g or ml: a "Pfund" is 500 g, a pint ${pint} ml, a glass of wine 150 ml. NEVER convert what has no fixed size, such as a scoop or a handful: its unit is the user's own word, as in 3 "carrés" of chocolate.`;

/**
 * Escapes quotation marks and line breaks, so that a name such as `My "big" mug` stays one string
 * within its list.
 */
const quoted = (name: string) => JSON.stringify(name);

/** Returns the instructions for a model that splits up a sentence about a meal. */
export function buildSmartLogPrompt(
  mealNames: readonly string[],
  containers: readonly WaterContainer[],
  pint: number,
): string {
  const bottles = containers.map(({ name, volumeMl }) => `${quoted(name)} (${volumeMl}ml)`);
  // Starts with its own line break, so without containers neither the sentence nor an empty line
  // is left behind. With one it ends in, for example, `"Small Bottle" (250ml)`.
  const water = bottles.length ? `\nThe user's water containers are: ${bottles.join(', ')}.` : '';
  // The rules have to fit the code that reads the reply: `waterSaid` compares an item's name and
  // unit with container names, and an unknown kind becomes "food".
  return `You are a food and water parser for a nutrition tracking app. Extract food/water items AND the target meal from the user's input and return them as JSON.

The user's configured meal slots are: [${mealNames.map(quoted).join(', ')}]${water}

Rules:
- Return ONLY valid JSON: no commentary, no markdown fences.
- The top-level shape is {"meal": <a slot name from the list above, or null>, "items": [...]}.
- Each item has "name" (string), "quantity" (number, default 1), "unit" (string or null) and "kind": one of "food", "meal", "recipe", "yesterday", "water".

ITEM KIND:
- "food" (the default): a single food, an ingredient or a branded product.
- "meal": a meal that the user has saved. Triggers: "my X meal", "the meal called X", "my saved X", "X meal". "name" is X.
- "recipe": a recipe that the user has saved. Triggers: "my X recipe", "the recipe X", "from my X recipe", "recipe called X". "name" is X.
- "yesterday": repeats something from yesterday's diary. Triggers: "same as yesterday", "yesterday's lunch", "what I had for breakfast yesterday", "repeat yesterday's dinner". "name" is the meal slot of yesterday to repeat, "quantity" 1 and "unit" null.
- "water": water, and beverages that count as water intake. Triggers: "water", "drank", "glass of water", "bottle of water", or the name of a container from the list. "name" is the matching container's name, else the unit word ("glass", "bottle"); "quantity" is the number of containers or glasses; "unit" is "ml", "oz", "L" or the container's name.

Other rules:
- The user may write in any language. "name" keeps the user's own words and is NEVER translated. The triggers above count in every language.
- The common units are "slice", "cup", "tbsp", "tsp", "oz", "g", "ml", "piece", "glass", "can", "bottle", "tub", "bar". They are ALWAYS in English, whatever the language: "zwei Scheiben" is 2 "slice". A "Becher" or a pot of yogurt is a "tub", never a "cup".
- ${fixedSizes(pint)}
- A countable item without a unit (eggs, bananas, apples) gets "unit": null.
- "a", "an" and "one" mean 1; "couple" and "few" mean 2; "some" means 1.
- Split compound items: "eggs and toast" gives two items.
- The top-level "meal" is independent of the kinds: a recipe can be logged for breakfast.
- "meal" must be one of the configured slot names exactly as written, case preserved.
- Use common sense: "this morning" or "for breakfast" means the breakfast-like slot, "tonight" or "for dinner" the dinner-like slot, "as a snack" the closest snack slot. Where slots are numbered (Snack 1, Snack 2, Snack 3) and no number is given, take the first.
- No meal mentioned: "meal" is null.
- Ignore filler words ("ate", "had", "I just had").

EXAMPLES:
${examples}`;
}
