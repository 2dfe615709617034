import { derived, type Readable } from 'svelte/store';
import { currentUser } from '@/app/session';
import { settings } from '@/app/settings';
import { ZvApi } from '@/data/api';
import type { DateKey } from '@/domain/records';
import { currentDate } from './state';

type Mode = 'fixed' | 'dynamic' | 'adaptive';

/** Where the energy is asked for that a calorie goal follows; a fixed one follows none. */
const source = (mode: Mode, date: DateKey) =>
  mode === 'dynamic'
    ? `/api/wellness/calories-out?date=${date}`
    : mode === 'adaptive'
      ? '/api/goals/adaptive-tdee'
      : null;

interface Answer {
  calories_out?: number | null;
  ready?: boolean;
  tdee?: number | null;
}

async function ask(path: string | null): Promise<number | null> {
  if (!path) return null;
  try {
    const { calories_out, ready, tdee } = await ZvApi.get<Answer>(path);
    const kcal = calories_out ?? (ready ? tdee : null);
    return kcal && kcal > 0 ? kcal : null;
  } catch {
    return null;
  }
}

/** The kcal that the calorie goal of a date follows, or null while there are none to follow. */
export const loadExpenditure = (mode: Mode, date: DateKey) => ask(source(mode, date));

const path = derived([settings.calorieGoalMode, currentDate], ([mode, date]) => source(mode, date));
const userId = derived(currentUser, (user) => user?.id);

/** The same for the date that the diary shows, asked for while somebody looks. */
export const dayExpenditure: Readable<number | null> = derived(
  [path, userId],
  ([asked], set: (kcal: number | null) => void) => {
    let isWanted = true;
    set(null);
    void ask(asked).then((kcal) => isWanted && set(kcal));
    return () => {
      isWanted = false;
    };
  },
  null,
);
