import {
  DEFAULT_NUTRIMENT_IDS,
  isDerivedNutrient,
  NUTRIMENTS,
  percentDailyValue,
} from './nutrients';
import type { NutrientDef, NutritionMap } from './records';

/** A line of the label that packets carry. */
export interface LabelRow {
  id: string;
  name: string;
  /** "10g"; none where the name says it. */
  amount: string;
  /** Of what a person needs in a day: "13%". */
  percent: string;
  /** How deep it lies under another nutrient. */
  level: number;
  isBold: boolean;
  /** What it was worked out from. */
  derivedFrom?: 'salt' | 'sodium';
}
export interface NutritionLabel {
  /** kcal */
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

/** Close to a whole number it is one. */
function amountText(value: number, unit: string): string {
  const whole = Math.round(value);
  return `${Math.abs(value - whole) < 0.05 ? whole : value.toFixed(1)}${unit}`;
}

const isMinor = ({ id, category }: NutrientDef) =>
  id !== 'sodium' && (category === 'vitamin' || category === 'mineral');

function rowOf(nutrient: NutrientDef, nutrition: NutritionMap): LabelRow {
  const { id, label, unit, bold, subOf } = nutrient;
  const value = Number(nutrition[id]);
  const amount = amountText(value, unit);
  const percent = percentDailyValue(nutrient, value);
  const isPart = id === 'added-sugars';
  const isDerived = !isMinor(nutrient) && isDerivedNutrient(nutrition, id);
  return {
    id,
    name: isPart ? `Includes ${amount} ${label}` : label,
    amount: isPart ? '' : amount,
    percent: percent === null ? '' : `${percent}%`,
    level: isMinor(nutrient) ? 0 : levelOf(nutrient),
    isBold: !!bold && !subOf && !isMinor(nutrient),
    ...(isDerived && { derivedFrom: id === 'sodium' ? 'salt' : 'sodium' }),
  };
}

/** What a label says of one serving; null where there is nothing to say. No list of wishes stands for the usual. */
export function nutritionLabel(
  nutrition: NutritionMap | null | undefined,
  wanted: readonly string[] | 'all' | null,
): NutritionLabel | null {
  const visible = wanted?.length ? wanted : DEFAULT_NUTRIMENT_IDS;
  const shown = NUTRIMENTS.filter(
    ({ id }) => (visible === 'all' || visible.includes(id)) && Number(nutrition?.[id]) > 0,
  );
  if (!shown.length) return null;
  const rows = (minor: boolean) =>
    shown
      .filter((nutrient) => nutrient.id !== 'calories' && isMinor(nutrient) === minor)
      .map((nutrient) => rowOf(nutrient, nutrition!));
  const hasEnergy = shown.some(({ id }) => id === 'calories');
  return {
    calories: hasEnergy ? Number(nutrition!.calories) : null,
    main: rows(false),
    others: rows(true),
  };
}
