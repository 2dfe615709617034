/*
 * Turns records that are already loaded into short plain texts that fit the fields of Situation in
 * prompt.ts. Calculation is left to the nutrition, goal, water and body stat helpers; the
 * functions here choose, round and phrase. They share no state and can be called in any order.
 * With nothing to tell, the diary, goals, water and streak texts say so in words, while the body
 * stats and the profile become the empty text, for which the prompt has its own handling.
 */
import { portionOf } from '../amount';
import { positiveOr, roundTo, toNumber } from '../arithmetic';
import { bodyStatValue } from '../body-stats';
import { ageOn } from '../dates';
import { goalValueForDate, nutrientGoal, type DayEnergy } from '../goals';
import { Nutrition } from '../nutrition';
import type { DateKey, DiaryDay, DiaryItem, Goals } from '../records';
import { formatWeightKg } from '../wellness/metric-value';
import { waterTotal } from '../water';
import { oneLine } from './arguments';
import { mealName } from './day-report';
import type { streakOf } from './history';

/*
 * Describes a person and their day for a model. What could not be read is called unknown, and not
 * empty.
 */

export const UNKNOWN = 'unknown (it could not be read just now)';

/**
 * The amount is in kilocalories whatever the unit; displayEnergy converts it and supplies the
 * label.
 */
const energyText = (kcal: number, unit: string) => {
  const energy = Nutrition.displayEnergy(kcal, unit);
  return `${energy.value} ${energy.unit}`;
};

/**
 * Pairs the key in totals and goals with the word that is shown. The order here is the order in
 * the texts.
 */
const MACROS = [
  ['proteins', 'protein'],
  ['carbohydrates', 'carbs'],
  ['fat', 'fat'],
] as const;

/** Returns the whole amount of an entry. Energy without a food has none. */
const eatenOf = ({ type, portion, unit, quantity }: DiaryItem) =>
  type === 'quick_calories'
    ? ''
    : ` (${roundTo(portionOf({ portion, unit }) * positiveOr(1, quantity), 3)}${unit || 'g'})`;

export function diaryText(
  { items }: DiaryDay,
  names: readonly string[],
  energyUnit: string,
): string {
  if (!items.length) return 'No food logged today yet.';
  const totals = Nutrition.sum(items.map(Nutrition.calculate));
  const macros = MACROS.map(([id, name]) => `${Math.round(totals[id] ?? 0)}g ${name}`);
  const eaten = `Totals: ${[energyText(totals.calories ?? 0, energyUnit), ...macros].join(', ')}.`;
  // An entry without a meal counts as slot 0. The comparison is numeric because a plain sort
  // compares as text and would put 10 before 2.
  const slots = [...new Set(items.map(({ meal }) => Number(meal ?? 0)))].sort((a, b) => a - b);
  const meals = slots.map((slot) => {
    // Has to convert the meal exactly as above, or an entry stored with "1" instead of 1 would be
    // missing from its slot.
    const entries = items
      .filter(({ meal }) => Number(meal ?? 0) === slot)
      .map((item) => oneLine(`${item.name}${eatenOf(item)}`));
    return `${oneLine(mealName(names, slot))}: ${entries.join(', ')}`;
  });
  return [eaten, ...meals].join('\n');
}

/**
 * Describes the goals as the diary shows them: a percentage in grams, and the calorie goal with
 * exercise that may be eaten on top.
 */
export function goalsText(
  goals: Goals,
  date: DateKey,
  energy: DayEnergy,
  energyUnit: string,
): string {
  // The goal shown includes exercise: a base of 2000 with 300 earned is given as 2300, with 300 of
  // it earned.
  const { base, earned } = energy;
  const least = (id: string) => (goals[id]?.isMin ? 'at least ' : '');
  const macros = MACROS.flatMap(([id, name]) => {
    const grams = nutrientGoal(goals, id, date, energy);
    return grams
      ? [`${name[0]!.toUpperCase()}${name.slice(1)}: ${least(id)}${Math.round(grams)}g`]
      : [];
  });
  // Only if the calorie goal and all three macro goals are missing are there no goals.
  const hasEnergy = !!goalValueForDate(goals.calories, date);
  if (!hasEnergy && !macros.length) return 'No goals set.';
  const extra = earned ? ` (${energyText(earned, energyUnit)} of it earned by exercise)` : '';
  return [
    `Calories: ${least('calories')}${energyText(base + earned, energyUnit)}${extra}`,
    ...macros,
  ].join(', ');
}

export function waterText({ water }: Pick<DiaryDay, 'water'>): string {
  // 1250 ml gives "1.25 L (1250 ml)".
  const ml = waterTotal(water);
  return ml > 0 ? `${(ml / 1000).toFixed(2)} L (${Math.round(ml)} ml)` : 'None logged';
}

export function statsText(
  { body_stats }: Pick<DiaryDay, 'body_stats'>,
  weightUnit: string,
): string {
  // Null means that there is no weight. A body fat of 0 is dropped as well, because it isn't a
  // measurement.
  const weight = bodyStatValue(body_stats, 'weight', weightUnit);
  const fat = toNumber(body_stats.body_fat);
  return [weight !== null && `Weight: ${weight} ${weightUnit}`, fat && `Body fat: ${fat}%`]
    .filter(Boolean)
    .join(', ');
}

export function streakText(streak: ReturnType<typeof streakOf>): string {
  const { streak_days: days, streak_start, today_logged } = streak;
  // Said separately, because a streak can be running although nothing is logged yet today.
  const today = `today ${today_logged ? '' : 'not yet '}logged`;
  return days
    ? `${days} consecutive days (since ${streak_start}; ${today})`
    : `0 (no recent logging; ${today})`;
}

export interface Profile {
  fullName: string;
  nickname: string;
  born: string;
  gender: string;
  /** In centimetres and kilograms; 0 if it isn't known. */
  height: number;
  weight: number;
  targetWeight: number;
  activity: string;
}

function heightText(cm: number, unit: string): string {
  if (unit === 'cm') return `${cm} cm`;
  // Rounds before splitting into feet: 182 cm is 71.65 inches, so 72, which gives 6'0". Splitting
  // first could give 5'12".
  const inches = Math.round(cm / 2.54);
  return `${Math.floor(inches / 12)}'${inches % 12}"`;
}

export function profileText(
  person: Profile,
  today: DateKey,
  { weightUnit, heightUnit }: { weightUnit: string; heightUnit: string },
): string {
  const { fullName, nickname, born, height } = person;
  // An age that can't be told becomes 0, which the range check below leaves out.
  const age = ageOn(today, born) ?? 0;
  // Returns false for a weight of 0, which stands for unknown, so that the fact is dropped.
  const weight = (kg: number) => {
    const { value, unit } = formatWeightKg(kg, weightUnit);
    return kg > 0 && `${value} ${unit === 'lbs' ? 'lb' : unit}`;
  };
  // The keys are the words shown, in this order. A falsy fact is left out, as is a nickname that
  // equals the full name.
  const facts = {
    name: fullName,
    nickname: nickname !== fullName && nickname,
    age: age > 0 && age < 130 && age,
    dob: born,
    gender: person.gender,
    height: positiveOr(0, height) && heightText(height, heightUnit),
    weight: weight(person.weight),
    'target weight': weight(person.targetWeight),
    'activity level': person.activity,
  };
  return Object.entries(facts)
    .flatMap(([name, fact]) => (fact ? `${name}: ${oneLine(fact)}` : []))
    .join(', ');
}

/** Returns how to address the person, or the empty text if they haven't said. */
export const nameOf = ({ nickname, fullName }: Profile) =>
  nickname || (fullName === 'Local User' ? '' : fullName);
