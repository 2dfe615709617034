import type { Route } from '@/app/navigation';
import { isDateKey } from '@/domain/dates';
import type { DateKey } from '@/domain/records';

/** The meal that the diary wants something for. */
export interface Slot {
  meal: number;
  /** null: of the day that the diary shows. */
  date: DateKey | null;
  /** The entry whose place it takes. */
  replaces?: string;
}

/** null while the catalogue is only looked through. */
export function slotOf({ query }: Route): Slot | null {
  if (query.get('pick') !== '1') return null;
  const date = query.get('date');
  return {
    meal: Number(query.get('meal')) || 0,
    date: isDateKey(date) ? date : null,
    replaces: query.get('replaces') ?? undefined,
  };
}
