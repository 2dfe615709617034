import { derived, get, type Readable } from 'svelte/store';
import { currentUser } from '@/app/session';
import { settings } from '@/app/settings';
import { getAdaptiveTdee } from '@/data/api/goals';
import { getCaloriesOut } from '@/data/api/wellness';
import type { DateKey } from '@/domain/records';
import { currentDate } from './state';

type Mode = 'fixed' | 'dynamic' | 'adaptive';

/** Where the energy comes from that a calorie goal follows; a fixed one follows none. */
const sources: Record<Mode, (date: DateKey) => Promise<number | null>> = {
  fixed: async () => null,
  dynamic: async (date) => (await getCaloriesOut(date)).calories_out,
  async adaptive() {
    const { ready, tdee } = await getAdaptiveTdee();
    return ready ? tdee : null;
  },
};

/** The kcal that the calorie goal of a date follows, or null while there are none to follow. */
export async function loadExpenditure(mode: Mode, date: DateKey): Promise<number | null> {
  const kcal = await sources[mode](date).catch(() => null);
  return kcal && kcal > 0 ? kcal : null;
}

/** What the figure depends on: only what was burned is asked again with each date. */
const question = derived(
  [settings.calorieGoalMode, currentDate, currentUser],
  ([mode, date, user]) => `${mode} ${mode === 'dynamic' ? date : ''} ${user?.id}`,
);

/** The same for the date that the diary shows, asked for while somebody looks. */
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
