import { roundTo } from './arithmetic';
import {
  DEFAULT_NUTRIMENT_IDS,
  isDerivedNutrient,
  NUTRIMENTS,
  percentDailyValue,
  type BuiltInNutrient,
} from './nutrients';
import type { NutrientDef, NutritionMap } from './records';
import type { Sentence } from './text-key';

/** A line of a nutrition label, as it appears on packages. */
export interface LabelRow {
  id: string;
  name: Sentence;
  /** The amount, such as "10g". Empty if the name contains it. */
  amount: string;
  /** The share of the daily value, such as "13%". */
  percent: string;
  /** How far the line is indented under another nutrient. */
  level: number;
  isBold: boolean;
  /** The nutrient that the value was computed from. */
  derivedFrom?: 'salt' | 'sodium';
}
export interface NutritionLabel {
  /** In kcal. */
  calories: number | null;
  main: LabelRow[];
  /** Vitamins and minerals. */
  others: LabelRow[];
}

const DEEPEST = 4;
function levelOf({ subOf }: NutrientDef): number {
  const parent = NUTRIMENTS.find(({ id }) => id === subOf);
  return parent ? Math.min(DEEPEST, levelOf(parent) + 1) : 0;
}

/** Writes an amount with its unit, as the person's language does. */
type Write = (amount: number, unit: string) => string;

const isMinor = ({ id, category }: NutrientDef) =>
  id !== 'sodium' && (category === 'vitamin' || category === 'mineral');

function rowOf(nutrient: BuiltInNutrient, nutrition: NutritionMap, write: Write): LabelRow {
  const { id, label, unit, bold, subOf } = nutrient;
  const value = Number(nutrition[id]);
  const amount = write(roundTo(value, 1), unit);
  const percent = percentDailyValue(nutrient, value);
  const isPart = id === 'added-sugars';
  const isDerived = !isMinor(nutrient) && isDerivedNutrient(nutrition, id);
  return {
    id,
    name: isPart ? { key: 'nutrition_facts.added_sugars', values: { amount } } : { key: label },
    amount: isPart ? '' : amount,
    percent: percent === null ? '' : write(percent, '%'),
    level: isMinor(nutrient) ? 0 : levelOf(nutrient),
    isBold: !!bold && !subOf && !isMinor(nutrient),
    ...(isDerived && { derivedFrom: id === 'sodium' ? 'salt' : 'sodium' }),
  };
}

/**
 * Returns the nutrition label for one serving, or null if there is no nutrition. If `wanted` is
 * empty, the usual nutrients are shown.
 */
export function nutritionLabel(
  nutrition: NutritionMap | null | undefined,
  wanted: readonly string[] | 'all' | null,
  write: Write = (amount, unit) => `${amount}${unit}`,
): NutritionLabel | null {
  const visible = wanted?.length ? wanted : DEFAULT_NUTRIMENT_IDS;
  const shown = NUTRIMENTS.filter(
    ({ id }) => (visible === 'all' || visible.includes(id)) && Number(nutrition?.[id]) > 0,
  );
  if (!shown.length) return null;
  const rows = (minor: boolean) =>
    shown
      .filter((nutrient) => nutrient.id !== 'calories' && isMinor(nutrient) === minor)
      .map((nutrient) => rowOf(nutrient, nutrition!, write));
  const hasEnergy = shown.some(({ id }) => id === 'calories');
  return {
    calories: hasEnergy ? Number(nutrition!.calories) : null,
    main: rows(false),
    others: rows(true),
  };
}
