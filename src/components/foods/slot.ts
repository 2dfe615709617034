import type { Route } from '@/app/navigation';
import { isDateKey } from '@/domain/dates';
import type { DateKey } from '@/domain/records';

/** The place in the diary for which foods are picked. */
export interface Slot {
  meal: number;
  /** Null means the day that the diary shows. */
  date: DateKey | null;
  /** The uuid of the entry that is replaced. */
  replaces?: string;
  /** The name of the meal, if it was chosen among the details of a food. */
  name?: string;
}

/** Returns null if the screen wasn't opened to pick foods. */
export function slotOf({ query }: Route): Slot | null {
  if (query.get('pick') !== '1') return null;
  const date = query.get('date');
  return {
    meal: Number(query.get('meal')) || 0,
    date: isDateKey(date) ? date : null,
    replaces: query.get('replaces') ?? undefined,
  };
}
