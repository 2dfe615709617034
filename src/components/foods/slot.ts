import type { Route } from '@/app/navigation';
import { isDateKey } from '@/domain/dates';
import type { DateKey } from '@/domain/records';

/** The meal that the diary wants something for. */
export interface Slot {
  meal: number;
  /** null stands for the day that the diary shows. */
  date: DateKey | null;
  /** The uuid of the entry that is replaced. */
  replaces?: string;
}

/** Returns null when the screen was not opened to pick something. */
export function slotOf({ query }: Route): Slot | null {
  if (query.get('pick') !== '1') return null;
  const date = query.get('date');
  return {
    meal: Number(query.get('meal')) || 0,
    date: isDateKey(date) ? date : null,
    replaces: query.get('replaces') ?? undefined,
  };
}
