import { derived, get, type Readable } from 'svelte/store';
import { currentUser } from '@/app/session';
import { settings } from '@/app/settings';
import { getAdaptiveTdee } from '@/data/api/goals';
import { getCaloriesOut } from '@/data/api/wellness';
import type { DateKey } from '@/domain/records';
import { today } from '@/platform/today';
import { currentDate } from './state';

type Mode = 'fixed' | 'dynamic' | 'adaptive';

/**
 * How to find out how much energy a person burns, for each mode of the calorie goal. A fixed goal
 * doesn't depend on it.
 */
const sources: Record<Mode, (date: DateKey) => Promise<number | null>> = {
  fixed: async () => null,
  dynamic: async (date) => (await getCaloriesOut(date)).calories_out,
  async adaptive() {
    const { ready, tdee } = await getAdaptiveTdee();
    return ready ? tdee : null;
  },
};

/** Returns the energy in kcal that the calorie goal of a date is based on, or null if it isn't known. */
export async function loadExpenditure(mode: Mode, date: DateKey): Promise<number | null> {
  const kcal = await sources[mode](date).catch(() => null);
  return kcal && kcal > 0 ? kcal : null;
}

/**
 * What the value depends on. It changes with the date shown only if the goal follows the energy that
 * was burned on each day. What was learnt from all days is new every day.
 */
const question = derived(
  [settings.calorieGoalMode, currentDate, today, currentUser],
  ([mode, date, today, user]) =>
    `${mode} ${{ fixed: '', dynamic: date, adaptive: today }[mode]} ${user?.id}`,
);

/**
 * The energy in kcal that the calorie goal of the date in the diary is based on. It is read only
 * while something shows it.
 */
export const dayExpenditure: Readable<number | null> = derived(
  question,
  (_, set: (kcal: number | null) => void) => {
    let isWanted = true;
    set(null);
    void loadExpenditure(settings.calorieGoalMode.get(), get(currentDate)).then(
      (kcal) => isWanted && set(kcal),
    );
    return () => {
      isWanted = false;
    };
  },
  null,
);
