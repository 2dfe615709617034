/*
 * Builds the rows that a phone sends to the server, for tests that push without running the app.
 * Each function fills in a complete row from defaults, lets the test's values replace them, and
 * passes it through the same conversion that the domain code offers.
 */
import { localId } from '@/domain/ids';
import type { DeletedUuids } from '@/domain/records';
import {
  dayColumns,
  dayToPush,
  fastColumns,
  fastToPush,
  foodColumns,
  foodToPush,
  mealColumns,
  mealToPush,
  wellnessToPush,
  type DayRow,
  type FastRow,
  type FoodRow,
  type MealRow,
  type RowState,
  type WellnessRow,
  type WireDay,
} from '@/domain/wire';

const PHONE = 'phone';
const NOTHING: DeletedUuids = { items: [], water: [] };

const state = (): RowState => {
  const now = new Date().toISOString();
  return { id: localId(1), server_id: null, created_at: now, updated_at: now, deleted_at: null };
};
const unused = { usage_count: 0, last_used_at: null };

/**
 * Makes the rows of a push with the phone's own functions, so that a test can't send anything that
 * the app wouldn't.
 */
export const pushed = {
  // Later spreads win, so a test can replace any column, such as `deleted_at` to push a deletion.
  food: (row: Partial<FoodRow>) =>
    foodToPush({ ...foodColumns({ name: 'Oats' }), ...unused, ...state(), ...row }, PHONE),
  meal: (row: Partial<MealRow>) =>
    mealToPush(
      { ...mealColumns({ name: 'Soup' }, (item) => item), ...unused, ...state(), ...row },
      PHONE,
    ),
  fast: (row: Partial<FastRow> & Pick<FastRow, 'start_at'>) =>
    fastToPush(
      { ...fastColumns({ end_at: null, goal_hours: 16, ...row }), ...state(), ...row },
      PHONE,
    ),
  day: ({ updated_at = state().updated_at, ...day }: WireDay, gone = NOTHING) => {
    // Only absent notes count as untouched. An empty text or null gives 1, as a change that clears
    // them would.
    const notes_dirty = day.notes === undefined ? 0 : 1;
    const unheard = { heard_body_stats: null, notes_dirty } satisfies Partial<DayRow>;
    // `updated_at` comes last because `state()` brings a time of its own, which would otherwise
    // hide the one the test gave.
    return dayToPush({ ...dayColumns(day), ...state(), ...unheard, updated_at }, gone, true);
  },
  reading: (row: Omit<WellnessRow, 'id' | 'metadata' | 'updated_at'>) =>
    wellnessToPush({ metadata: '{}', ...state(), ...row }),
};
