import { accountGeneration } from '@/app/session';
import { settings } from '@/app/settings';
import { ZvApi } from '@/data/api';
import type { Proposal } from '@/assistant/turn';
import { addDiaryItem, addQuickCalories } from '@/day';
import { loggedLine } from '@/domain/assistant/written';
import { localDateStr } from '@/domain/dates';
import { QUICK_CALORIES } from '@/domain/entry';
import type { Food } from '@/domain/records';
import { now } from '@/platform/clock';

type Kind<Name> = Extract<Proposal, { kind: Name }>;
export type FoodProposal = Kind<'food'>;
export type QuickCaloriesProposal = Kind<'calories'>;

const nameOf = (meal: number) => settings.mealNames.get()?.[meal] ?? 'meal';

/** Each of these answers what was done. */
export async function logCalories(
  { name, date, nutrition }: QuickCaloriesProposal,
  meal: number,
): Promise<string> {
  const kcal = Math.round(nutrition.calories ?? 0);
  if (kcal <= 0) throw new Error('Cannot log: estimated calories is 0.');
  const { proteins, carbohydrates, fat } = nutrition;
  await addQuickCalories({ kcal, name, meal, date, proteins, carbohydrates, fat });
  const place = nameOf(meal);
  const entry = { kcal, place, date, name: QUICK_CALORIES, today: localDateStr(now()) };
  return loggedLine(entry, settings.energyUnit.get());
}

/** Foods that were made: a second try takes the same. */
const made = new WeakMap<FoodProposal, Food>();

async function make(proposal: FoodProposal): Promise<Food> {
  const { name, brand, portion, unit, nutrition, notes } = proposal;
  const food =
    made.get(proposal) ??
    (await ZvApi.createFood({
      ...{ name, portion, unit, nutrition, visibility: 'private' },
      ...{ brand: brand || null, notes: notes || null },
    }));
  made.set(proposal, food);
  return food;
}

export async function keepFood(proposal: FoodProposal): Promise<string> {
  await make(proposal);
  return `Saved ${proposal.name} to your food catalog`;
}

export async function keepAndLogFood(proposal: FoodProposal, meal: number): Promise<string> {
  const account = accountGeneration();
  const food = await make(proposal);
  if (accountGeneration() !== account) throw new Error('The account changed meanwhile.');
  const { name, portion, unit } = proposal;
  await addDiaryItem({ ...food, portion, unit }, meal, localDateStr(now()));
  return `Saved ${name} to your foods + logged to ${nameOf(meal)}`;
}
