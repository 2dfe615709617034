/*
 * Builds estimate cards for the user to confirm, and stores nothing itself. Each tool cleans the
 * model's arguments into a `Proposal`, and `show` hands it to the turn and returns the same values
 * to the model. The two kinds differ in what they need: a quick entry has a meal and a date, a
 * food has a portion, a unit and perhaps a brand. Which of them the model is offered depends on
 * pictures in the messages and on whether a card already exists.
 */
import { settings } from '@/app/settings';
import { above0, dateToLog, mealSaid, nutritionSaid, textSaid } from '@/domain/assistant/arguments';
import { NUTRIMENTS } from '@/domain/nutrients';
import { todaysDate } from '../today';
import type { Proposal, Turn } from '../turn';
import { mealNames, unitMeant } from '../words';
import { fields, hasPicture, number, text, type Tool } from './tool';

/**
 * Generated from `NUTRIMENTS`, so a nutriment added there is offered to the model too, with its
 * unit as the description. `fields` sets no description of its own, hence the spread.
 */
const nutritionSchema = {
  ...fields(Object.fromEntries(NUTRIMENTS.map(({ id, unit }) => [id, number(unit)])), 'calories'),
  description:
    "Estimated nutrition values keyed by Zelvora nutriment ID. All numeric. `calories` is required. ESTIMATE EVERY KEY YOU CAN — fiber, sugars, sodium, saturated fat, cholesterol, vitamins, minerals — anything the food contains in non-trivial amounts. Omit a key only when the value would genuinely be ~0 or you have no basis to estimate it. Don't restrict yourself to the four headline macros; the user wants the full nutrition profile.",
};

function show(proposal: Proposal, { signal, onProposal }: Turn) {
  // Stops a cancelled turn before the card reaches the user.
  signal.throwIfAborted();
  onProposal(proposal);
  // `kind` is taken out because the model gets a longer name for it; left in `shown`, it would
  // overwrite that name in the result.
  const { kind, ...shown } = proposal;
  return {
    ok: true,
    kind: kind === 'food' ? 'food_proposal' : 'quick_calories_proposal',
    ...shown,
  };
}

/**
 * Rounds an amount to whole units but never down to nothing: 350.4 gives 350, and 0.3 gives 1
 * rather than 0. A missing amount stays missing, so that the caller can choose a default.
 */
const whole = (value: unknown) => {
  const amount = above0(value);
  return amount && Math.max(1, Math.round(amount));
};

export const propose_quick_calories: Tool = {
  description:
    'Show an estimate card for review, with "Discard / Add to Diary" buttons. This tool DOES NOT WRITE to the diary, DOES NOT CREATE a food, and DOES NOT LOG anything. Treat ok:true as "the card was shown to the user", NOT as "the food was logged"; afterwards NEVER claim to have logged anything, and say something like "Here\'s my estimate — tap Add to Diary to log it." Use it for a meal photo with a quick calorie-only log, or when the user says "log this quick", "add this as quick calories" or "quick add this". A photo of a food that the user wants to KEEP goes to propose_food.',
  parameters: fields(
    {
      name: text('What it is, at most 60 characters.'),
      meal: number(
        'Meal index per the YOUR MEALS list in the system prompt. The user can change it on the card before committing.',
      ),
      date: text('YYYY-MM-DD. Omit for today.'),
      serving_grams: number(
        "STRONGLY RECOMMENDED for photo estimates: the estimated weight in grams. Omit only for things that don't weigh meaningfully.",
      ),
      serving_size: text(
        'A plain-language serving ("1 plate", "medium bowl"), beside or instead of serving_grams.',
      ),
      nutrition: nutritionSchema,
    },
    'name',
    'nutrition',
  ),
  isOffered: hasPicture,
  run(args, turn) {
    // The card would lead to a quick entry, so the setting that blocks `log_quick_calories` blocks
    // the proposal as well.
    if (!settings.showQuickCalories.get())
      throw new Error(
        'Quick Calories logging is disabled. The user must turn on Settings → Diary → Show Quick Calories Button before you can propose a quick entry.',
      );
    const nutrition = nutritionSaid(args.nutrition);
    // A name that isn't a string gets a general label here, whereas `propose_food` refuses to go
    // on without a name, as a reusable food has to be found again.
    const proposal: Proposal = {
      kind: 'calories',
      name: typeof args.name === 'string' ? textSaid(args.name, 60) : 'Estimated meal',
      meal: mealSaid(args.meal, mealNames().length),
      date: dateToLog(args.date, todaysDate()),
      serving_grams: whole(args.serving_grams),
      serving_size: textSaid(args.serving_size, 80),
      nutrition,
    };
    return show(proposal, turn);
  },
};

export const propose_food: Tool = {
  description:
    'Show a review card for a reusable food, with the choices Save to Foods only, Save & Add to Diary, or Discard. This tool DOES NOT WRITE to the Foods library, DOES NOT WRITE to the diary. ok:true means "the card was shown"; NEVER claim a save. Use it when the user wants a reusable food ("add this to my foods", "save this as a food"). ALSO USE THIS as the manual-estimate bypass for log_food when the user explicitly asks for an estimate without a search. Nutrition values are per the portion you specify (default 100 g if you cannot tell). This is the ONLY tool that can create a food, and it works with or without a photo.',
  parameters: fields(
    {
      name: text('The food, at most 60 characters.'),
      brand: text('Its brand, if it has one.'),
      portion: number(
        'STRONGLY RECOMMENDED: the estimated weight in grams of the portion that the values refer to. Falls back to 100.',
      ),
      unit: text('Unit of the portion (default "g"). Prefer "g" for solid foods.'),
      nutrition: nutritionSchema,
      notes: text(
        'An everyday serving ("14 chips", "1 medium slice"). Saved to the food\'s notes, and shown in the diary when item notes are shown.',
      ),
    },
    'name',
    'nutrition',
  ),
  // Without a picture, one card per conversation state is enough: once `hasProposal` is set, the
  // tool is withheld. A picture lifts that limit.
  isOffered: (turn) => hasPicture(turn) || !turn.hasProposal,
  run(args, turn) {
    const nutrition = nutritionSaid(args.nutrition);
    const name = textSaid(args.name, 60);
    if (!name) throw new Error('name is required and must be a non-empty string.');
    // A portion that is missing or not above zero falls back to 100, and an empty unit to "g". The
    // nutrition values refer to this portion, so they aren't rescaled when the fallback applies.
    const proposal: Proposal = {
      kind: 'food',
      name,
      brand: textSaid(args.brand, 60),
      portion: whole(args.portion) ?? 100,
      unit: unitMeant(textSaid(args.unit, 16)) || 'g',
      nutrition,
      notes: textSaid(args.notes, 120),
    };
    return show(proposal, turn);
  },
};
