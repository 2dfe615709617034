import { MACROS } from '@/components/ui/macros';
import type { GoalRow } from '@/domain/goal-fields';
import { KCAL_PER_GRAM } from '@/domain/goals';
import { Nutrition } from '@/domain/nutrition';

/** Adds up the macro goals. `split` has their shares of the energy in percent, and `energy` is in kcal. */
export function macroGoals(rows: readonly GoalRow[]) {
  const macros = MACROS.flatMap((macro) => {
    const row = rows.find(({ field }) => field.id === macro.id);
    return row ? [{ ...macro, row, grams: row.goal }] : [];
  });
  const split = Nutrition.macroPercents(
    Object.fromEntries(macros.map(({ id, grams }) => [id, grams ?? 0])),
  );
  const energy = macros.reduce((sum, { id, grams }) => sum + (grams ?? 0) * KCAL_PER_GRAM[id]!, 0);
  return { macros, split, energy };
}

export const isMacro = ({ field }: GoalRow) => MACROS.some(({ id }) => id === field.id);
