/*
 * Carries out what the person accepts on a proposal card: logging energy, keeping a food, or
 * keeping and logging it. Each exported function resolves to a sentence, which `Card.save` stores
 * as the card's outcome. If one throws, the outcome stays empty and the person can try again. Both
 * food functions go through `make`, which remembers the created food for such a second try.
 */
import { accountGeneration } from '@/app/session';
import { ZvApi } from '@/data/api';
import { loggedLine } from '@/assistant/logged-line';
import { mealNames } from '@/assistant/words';
import type { Proposal } from '@/assistant/turn';
import { addDiaryItem, addQuickCalories } from '@/day';
import { localDateStr } from '@/domain/dates';
import { QUICK_CALORIES } from '@/domain/entry';
import type { Food } from '@/domain/records';
import { translate } from '@/i18n';
import { now } from '@/platform/clock';

type Kind<Name> = Extract<Proposal, { kind: Name }>;
export type FoodProposal = Kind<'food'>;
export type QuickCaloriesProposal = Kind<'calories'>;

const nameOf = (meal: number) => mealNames()[meal] ?? translate('diary.confirm.clear_all_fallback');

/**
 * Logs the energy that the model has proposed. Like the functions below, it returns what was done,
 * in words.
 */
export async function logCalories(
  { name, date, nutrition }: QuickCaloriesProposal,
  meal: number,
): Promise<string> {
  // Missing calories count as 0. The check comes after rounding, so 0.4 kcal is refused, while 0.5
  // is logged as 1.
  const kcal = Math.round(nutrition.calories ?? 0);
  if (kcal <= 0) throw new Error(translate('kivo.quick_card.nothing'));
  const { proteins, carbohydrates, fat } = nutrition;
  await addQuickCalories({ kcal, name, meal, date, proteins, carbohydrates, fat });
  const place = nameOf(meal);
  return loggedLine({ kcal, place, date, name: QUICK_CALORIES });
}

/** The foods that were created, so that a second try doesn't create another. */
const made = new WeakMap<FoodProposal, Food>();

/**
 * The key is the proposal object itself, not its content. A food is remembered only once the
 * server has created it, so a failed creation is tried again. Calls for one proposal must not
 * overlap, which `Card.save` sees to.
 */
async function make(proposal: FoodProposal): Promise<Food> {
  const { name, brand, portion, unit, nutrition, notes } = proposal;
  const food =
    made.get(proposal) ??
    (await ZvApi.createFood({
      name,
      portion,
      unit,
      nutrition,
      visibility: 'private',
      brand: brand || null,
      notes: notes || null,
    }));
  made.set(proposal, food);
  return food;
}

export async function keepFood(proposal: FoodProposal): Promise<string> {
  await make(proposal);
  return translate('kivo.food_card.saved', { name: proposal.name });
}

export async function keepAndLogFood(proposal: FoodProposal, meal: number): Promise<string> {
  // Creating the food takes time, and somebody else may have signed in meanwhile. Without this
  // comparison the entry would go to that person's diary.
  const account = accountGeneration();
  const food = await make(proposal);
  if (accountGeneration() !== account) throw new Error(translate('kivo.errors.other_account'));
  const { name, portion, unit } = proposal;
  // The proposal's portion and unit come last, so they win over those of the stored food.
  await addDiaryItem({ ...food, portion, unit }, meal, localDateStr(now()));
  return translate('kivo.food_card.saved_and_logged', { name, meal: nameOf(meal) });
}
