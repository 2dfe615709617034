/*
 * Logs a food by the name that the model passes, or tells the model why nothing was logged and
 * what to do next. The person's own foods are searched first, and Open Food Facts only when none
 * of them matches. A search that doesn't end in one clear food yields an `instead` object, which
 * goes to the model and ends the call. Nothing is written before the food, the meal and the amount
 * are settled; then a food from outside is first saved as an own one, and the diary entry follows.
 * Failures are thrown, and `runTool` hands their message to the model.
 */
import { get } from 'svelte/store';
import { settings } from '@/app/settings';
import { ZvApi } from '@/data/api';
import {
  fetchProductByCode,
  offNutritionInfo,
  offStatus,
  searchOff,
} from '@/data/sources/open-food-facts';
import { amountSaid } from '@/domain/amount-said';
import { amountIn, dateToLog, mealSaid, textSaid, type Args } from '@/domain/assistant/arguments';
import {
  candidatesOf,
  distinctFoods,
  foodsContaining,
  foodsNamed,
} from '@/domain/assistant/find-food';
import { isPartialOffInfo } from '@/domain/food-sources/off-refresh';
import type { FoundFood } from '@/domain/food-sources/found-food';
import type { Food } from '@/domain/records';
import { unitBasis } from '@/domain/units';
import { isPlainly, plainlyFirst } from '@/domain/words-said';
import { locale } from '@/i18n';
import { nowIso } from '@/platform/clock';
import { todaysDate } from '../today';
import type { Turn } from '../turn';
import { mealNames, unitMeant } from '../words';
import { fields, number, orSay, text, type Tool } from './tool';
import { logEntry } from './write';

/** The result for the model when nothing was logged. */
type Instead = { instead: object };

/** Loads a search result in full, because searches leave out values. Fails when there is no answer. */
async function wholeProduct(hit: FoundFood): Promise<FoundFood> {
  // Saves a second request when the values known for this barcode are not partial.
  if (!isPartialOffInfo(offNutritionInfo(hit.barcode))) return hit;
  const whole = await orSay(
    `Open Food Facts did not answer for "${hit.name}". Nothing was logged; try again later.`,
    fetchProductByCode(hit.barcode ?? ''),
  );
  // Values of the full product replace those of the search, and what it lacks stays from the hit.
  // Without a product the hit is used as it is, and its status decides later.
  return whole ? { ...hit, ...whole } : hit;
}

/**
 * Both cases share one message. With `isPrepared` it goes on to say that only "as prepared" values
 * exist and offers to use them; without it those parts shrink to a full stop.
 */
function withoutNutrition({ name }: FoundFood, isPrepared: boolean): Instead {
  const only = isPrepared
    ? ', only "as prepared" ones (for example made up with milk or water), which may not match what the user weighs.'
    : '.';
  const or = isPrepared ? ' or choose to use the "as prepared" ones.' : '.';
  return {
    instead: {
      no_nutrition: true,
      food_name: name,
      as_prepared_only: isPrepared,
      message: `Open Food Facts has no "as sold" nutrition values for "${name}"${only} Nothing was logged. Tell the user, and suggest adding it under Foods, where they can enter the values from the label${or}`,
    },
  };
}

/**
 * For a search that took place and found nothing. It has the same `no_match` as `notAsked`, so the
 * model treats both alike, but only this one may say that Open Food Facts has no match.
 */
const noMatch = (said: string): Instead => ({
  instead: {
    no_match: true,
    suggestion: `No local food and no Open Food Facts match for "${said}". The user should add it via the Foods tab — either scan a barcode or tap "+" to enter it manually — then ask again.`,
  },
});

const notAsked = (said: string): Instead => ({
  instead: {
    no_match: true,
    suggestion: `No local food matches "${said}". Open Food Facts was NOT searched, because it is switched off. The user can switch it on in Settings → Food Sources, or add the food via the Foods tab, then ask again.`,
  },
});

/** Finds a food in Open Food Facts. The person may have it already, under another name. */
async function foodFromOutside(
  said: string,
  own: readonly Food[],
): Promise<Food | FoundFood | Instead> {
  // Checked before the request, so that nothing the person said is sent to Open Food Facts while
  // it is switched off.
  if (!settings.offEnabled.get()) return notAsked(said);
  const { items } = await orSay(
    'No local food has this name, and Open Food Facts did not answer. Nothing was logged; try again later.',
    searchOff(said),
  );
  if (!items.length) return noMatch(said);
  // A single hit is accepted whatever its name. Among several, only those with the very name that
  // was said count, and doubles are merged: of ten hits with one such name that one is taken, with
  // two different ones the model has to ask.
  const named = items.length === 1 ? items : distinctFoods(foodsNamed(items, said));
  const [hit] = named;
  // `items` isn't empty here, so a missing `hit` means that several were found and none has
  // exactly this name. Then all of them are offered, the plainest matches first.
  if (!hit || named.length > 1) {
    const found = hit ? named : plainlyFirst(items, said, get(locale));
    const hint = `Found ${found.length} Open Food Facts matches for "${said}". ${hit ? 'All have that name' : 'None is an exact name match'} — ask the user which one fits, then call log_food again with that exact name.`;
    return { instead: { candidates: candidatesOf(found, 'off'), hint } };
  }
  // Has to come before the status is judged: on a partial search result, values that were merely
  // left out would look like values that don't exist.
  const product = await wholeProduct(hit);
  const status = offStatus(product);
  // Any status other than "ok" and "none" is taken to mean that there are only "as prepared"
  // values.
  if (status !== 'ok') return withoutNutrition(product, status !== 'none');
  // Prefers the person's own copy, so that logging doesn't create the same product twice. The test
  // for a barcode matters: without it, a product that has none would equal the first own food that
  // has none either.
  return own.find(({ barcode }) => barcode && barcode === product.barcode) ?? product;
}

/** Returns one of the person's own foods. A food from outside becomes one when it is logged. */
async function makeOwn(food: Food | FoundFood, { signal }: Turn) {
  // Only stored foods have an id, so this tells the two kinds apart.
  if (food.id !== undefined) return food;
  // The last moment before something is written. If the person has stopped the turn, no food is
  // left behind in their catalogue.
  signal.throwIfAborted();
  return ZvApi.createFood({ ...food, created_at: nowIso() });
}

/**
 * Finds one of the person's own foods. Unless it plainly is what was said, the model decides: it knows
 * that "Roggenbrot" is "Brot", but "Haferbrei" no "Ei" and rice pudding no rice.
 */
function ownFood(foods: readonly Food[], said: string): Food | Instead | undefined {
  const named = foodsNamed(foods, said);
  // Foods that merely contain the words are looked at only if none has the exact name, so "Milk"
  // isn't drowned out by "Milk chocolate".
  const found = named.length ? named : foodsContaining(foods, said, get(locale));
  const [first] = found;
  // Undefined, unlike `instead`, lets the caller go on to Open Food Facts.
  if (!first) return undefined;
  // One exact match is enough. One that merely contains the words must also plainly be what was
  // said, and two or more always go back to the model.
  if (found.length === 1 && (named.length || isPlainly(first, said, get(locale)))) return first;
  const [count, which] = [found.length, `"${said}"`];
  // The hint speaks of five foods shown while the count covers all matches, so it has to agree
  // with how many `candidatesOf` lists.
  const hint = named.length
    ? `${count} local foods match ${which} exactly. Ask the user which one (by brand or saved portion).`
    : `Found ${count} local food(s) containing ${which}${count > 5 ? ' (showing top 5)' : ''}. If exactly one plainly is what the user said ("Roggenbrot" for "Brot"), call log_food again with its \`food\` text. Otherwise ("Haferbrei" for "Ei", "Rice pudding" for "rice") ask the user which one (or none) before calling log_food again with the chosen name. If it is none of them, call again with a fuller name, such as "chicken egg".`;
  return { instead: { candidates: candidatesOf(found, 'local'), hint } };
}

function placeSaid({ meal }: Args): number {
  // Compared with undefined and null rather than tested for being falsy, because 0 is the index of
  // the first meal.
  if (meal === undefined || meal === null)
    throw new Error(
      "meal index is required. Match the user's named meal to the YOUR MEALS list in the system prompt.",
    );
  // The number of meals comes from the person's own layout, which may differ from the default one.
  return mealSaid(meal, mealNames().length);
}

export const log_food: Tool = {
  description: `Log a real food with full nutrition. USE THIS — not log_quick_calories — whenever the user NAMES a food they want to log. Search order: the user's own food catalogue first, then Open Food Facts (through the local mirror when the user has it enabled). USDA is NOT searched here.
Results:
{ok: true, meal_name, food_name, kcal, source, ...}: logged. Confirm with meal_name; do not assume the meal name from the index you passed.
{candidates: [...], hint}: nothing was logged yet. Do what the hint says: mostly show the names, ask, and call again with the \`food\` text of the chosen one.
{no_match: true, suggestion}: nothing found. The user adds the food in the Foods tab (barcode scan or manual entry) and tries again.
{no_nutrition: true, food_name, as_prepared_only, message}: Open Food Facts has the product but no "as sold" values, and nothing was logged. Relay the message; do not log it another way (such as quick calories) to force it in.
{error: "..."}: Relay verbatim.
DO NOT CALL THIS TOOL when the user wants a food SAVED rather than LOGGED ("create a food called X", "save it but don't log it"): propose_food does that.`,
  parameters: fields(
    {
      food: text("The food's name as the user said it, brand included when mentioned."),
      meal: number(
        "Meal index per the YOUR MEALS list in the system prompt. NEVER hardcode 0=breakfast/1=lunch/etc — that's only correct for the default meal layout. When no meal is named or implied, ASK.",
      ),
      portion: number(
        'The amount, when the user gives one (200 for "200g of chicken"). When omitted, the food\'s stored serving size applies (100 g for a fresh Open Food Facts result). That is far too much of what is only added, such as butter on toast or sugar in tea: ASK how much it was before you log it.',
      ),
      unit: text(
        'g, ml, oz, cup, tbsp, slice or piece, or else the word that the user said, such as "carrés". Pass it only when the user names a unit other than grams.',
      ),
      quantity: number(
        'The number, when the user counts: 1 for "a biscuit", 2 for "two apples", 0.5 for "half a banana". Omit it when they don\'t, as in "chicken".',
      ),
      date: text('YYYY-MM-DD. Omit for today.'),
    },
    'food',
    'meal',
  ),
  // The order keeps failures cheap: name and meal are checked before anything is loaded, and the
  // amount before anything is written.
  async run(args, turn) {
    const said = textSaid(args.food, 200);
    if (!said) throw new Error('food name is required.');
    const place = placeSaid(args);
    // A failed read must not pass for an empty catalogue. Otherwise the search would go on outside
    // and could save a food that the person already has.
    const foods = await orSay(
      "The user's foods could not be read. Nothing was logged; try again later.",
      ZvApi.getFoods(),
    );
    const own = ownFood(foods, said);
    // The own foods go along so that a product from outside can be recognised by its barcode.
    const found = own ?? (await foodFromOutside(said, foods));
    // Every outcome without a clear food ends here, and the model gets the inner object without
    // its wrapper.
    if ('instead' in found) return found.instead;

    const unitSaid = unitMeant(textSaid(args.unit, 30));
    const [portionSaid, quantitySaid] = [amountIn(args, 'portion'), amountIn(args, 'quantity')];
    // Gets the food as well as the words, because what one piece or one slice comes to depends on
    // the food that was found.
    const amount = amountSaid(found, {
      portion: portionSaid,
      unit: unitSaid,
      quantity: quantitySaid,
      name: said,
    });
    // Nothing is guessed when the amount can't be worked out. For a food measured by weight or
    // volume, where a missing unit counts as grams, the model is told to ask for a portion; for
    // one kept by the piece it is told to ask for a count. This has to stay before `makeOwn`, or a
    // food would be saved although nothing gets logged.
    if (!amount)
      throw new Error(
        unitBasis(found.unit || 'g')
          ? `Nothing tells how much one ${unitSaid || 'piece'} of "${found.name}" is. Nothing was logged. Ask how many ${unitBasis(found.unit || 'g')} they had, and pass that as portion with its unit, without quantity.`
          : `"${found.name}" is kept by the ${found.unit}, and nothing tells what one weighs. Nothing was logged. Ask how many they had, and pass that as quantity, without portion and unit.`,
      );
    // The amount is laid over the food for this entry only. A new food was saved by `makeOwn` with
    // its own portion, not with what was eaten today.
    const food = { ...(await makeOwn(found, turn)), ...amount };
    // The 100 g of a label are no amount that anybody has eaten.
    const isAssumed =
      !portionSaid && !quantitySaid && food.portion === 100 && !!unitBasis(food.unit || 'g');
    const { entry, ...logged } = await logEntry(
      food,
      place,
      dateToLog(args.date, todaysDate()),
      turn,
      isAssumed,
    ).catch((cause: Error) => {
      // Adds what was being done to the message that the model sees, and keeps the first error as
      // the cause.
      throw new Error(`Failed to log food: ${cause.message}`, { cause });
    });
    // Name and amount are reported from the entry and not from the arguments, so the model
    // confirms what was logged, including a portion that the user never mentioned.
    const { name, portion, unit, quantity } = entry;
    return {
      ok: true,
      ...logged,
      food_name: name,
      portion,
      unit,
      quantity,
      source: own ? 'local' : 'off',
    };
  },
};
