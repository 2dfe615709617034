import {
  fixedCalorieGoal,
  isOverEating,
  nutrientGoal,
  percentOfGoal,
  type DayEnergy,
} from './goals';
import { NUTRIMENTS, type BuiltInNutrient } from './nutrients';
import { Nutrition } from './nutrition';
import type { DateKey, Goals, NutritionMap } from './records';

/** A nutrient of the day beside its goal. */
export interface NutritionBarRow extends BuiltInNutrient {
  /** How much was eaten so far. */
  cur: number;
  /** How much may still be eaten; null without a goal. */
  rem: number | null;
  tgt: number | null;
  /** In percent of the goal, at most 100. */
  pct: number;
  /** Whether more was eaten than a maximum allows. */
  over: boolean;
}

const MOST = 8;

/** Returns the nutrients with a goal that the diary shows. */
export function nutritionBar(
  totals: NutritionMap,
  goals: Goals,
  date: DateKey,
  energyUnit: string,
  energy: DayEnergy = { base: fixedCalorieGoal(goals, date), earned: 0, isMeasured: false },
): NutritionBarRow[] {
  return NUTRIMENTS.filter((one) => one.default && goals[one.id])
    .filter(({ id }) => goals[id]!.showInDiary !== false)
    .slice(0, MOST)
    .map((nutrient) => {
      const { id } = nutrient;
      const isEnergy = id === 'calories';
      const shown = (value: number) =>
        isEnergy ? Nutrition.displayEnergy(value, energyUnit).value : value;
      const own = nutrientGoal(goals, id, date, energy);
      const goal = isEnergy && own !== null ? energy.base + energy.earned : own;
      const tgt = goal === null ? null : shown(goal);
      const cur = shown(totals[id] ?? 0);
      const { isMin } = goals[id]!;
      return {
        ...nutrient,
        unit: isEnergy && energyUnit === 'kJ' ? 'kJ' : nutrient.unit,
        cur,
        tgt,
        rem: tgt === null ? null : Math.max(0, tgt - cur),
        pct: Math.min(100, percentOfGoal(cur, tgt)),
        over: tgt !== null && (isEnergy ? isOverEating(cur, tgt, isMin) : cur > tgt && !isMin),
      };
    });
}
