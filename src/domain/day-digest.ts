import { Nutrition } from './nutrition';
import {
  dayListNames,
  type BodyStats,
  type DateKey,
  type DiaryDay,
  type NutritionMap,
} from './records';
import { waterTotal } from './water';

/** A day in a few numbers, for screens that show many days. */
export interface DayDigest {
  date: DateKey;
  /** In whole kcal and grams. */
  kcal: number;
  proteins: number;
  carbohydrates: number;
  fat: number;
  /** In millilitres. */
  water: number;
  /** The number of food entries. */
  items: number;
  /** The number of entries in all of the day's lists. */
  entries: number;
  nutrition: NutritionMap;
  body: BodyStats;
  completed: boolean;
  /** Whether the day has a note. */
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
    entries: dayListNames.reduce((sum, list) => sum + day[list].length, 0),
    nutrition: totals,
    body: day.body_stats,
    completed: !!day.completed_at,
    noted: !!day.notes?.trim(),
  };
}

const isMeasured = ([key, value]: [string, unknown]) =>
  !/_units?$/.test(key) && value !== null && value !== '';

/** Whether anything at all was logged. */
export const hasContent = ({ entries, body, noted }: DayDigest): boolean =>
  entries > 0 || noted || Object.entries(body).some(isMeasured);
