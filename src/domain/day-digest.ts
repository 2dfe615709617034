import { Nutrition } from './nutrition';
import type { BodyStats, DateKey, DiaryDay, NutritionMap } from './records';
import { waterTotal } from './water';

/** What a day comes to, in a few numbers: for every view that shows many days. */
export interface DayDigest {
  date: DateKey;
  /** Whole kcal and grams. */
  kcal: number;
  proteins: number;
  carbohydrates: number;
  fat: number;
  /** Millilitres. */
  water: number;
  /** How many entries of food there are. */
  items: number;
  nutrition: NutritionMap;
  body: BodyStats;
  completed: boolean;
  /** Somebody wrote a note. */
  noted: boolean;
}

export function digestDay(day: DiaryDay): DayDigest {
  const totals = Nutrition.sum(day.items.map(Nutrition.calculate));
  const whole = (nutrient: string) => Math.round(totals[nutrient] ?? 0);
  return {
    date: day.date,
    kcal: whole('calories'),
    proteins: whole('proteins'),
    carbohydrates: whole('carbohydrates'),
    fat: whole('fat'),
    water: waterTotal(day.water),
    items: day.items.length,
    nutrition: totals,
    body: day.body_stats,
    completed: !!day.completed_at,
    noted: !!day.notes?.trim(),
  };
}

const isMeasured = ([key, value]: [string, unknown]) =>
  !/_units?$/.test(key) && value !== null && value !== '';

/** Whether anything at all was logged. */
export const hasContent = ({ items, water, body, noted }: DayDigest): boolean =>
  items > 0 || water > 0 || noted || Object.entries(body).some(isMeasured);
