import { request } from '@/app/server/request';
import { MINUTE } from '@/domain/lengths-of-time';
import type { HistorySourceId, Unread } from '@/domain/nutrition-history';
import type { DateKey } from '@/domain/records';

/** What the import needs to know about the person, because the file doesn't say it. */
interface Habits {
  mealNames: readonly string[];
  /** The meal names as the person reads them, in their language. */
  shownNames: readonly string[];
  timezone: string;
  dateFormat: string;
  languages: readonly string[];
}
export type OnDuplicate = 'skip' | 'merge' | 'replace';

export interface NutritionImportPreview {
  items: number;
  days: number;
  /** Dates in the file on which food is logged already. */
  duplicateDates: DateKey[];
  dateRange: { from: DateKey; to: DateKey };
  /** Meal names in the file that are none of the person's meals. */
  unmappedMealLabels: { label: string; count: number }[];
  mealNames: string[];
  /**
   * How many cells can't be read, and the first problems. Each has the count of its cells and their first
   * lines. Earlier servers list each cell.
   */
  unread: { count: number; first: (Unread & { count?: number; lines?: number[] })[] };
  /** The titles of the columns that are not imported. Earlier servers don't tell them. */
  unusedColumns?: string[];
  sample: { date: DateKey; meal: string; brand: string; name: string; calories: number }[];
}
/** All figures but the last are numbers of days. */
export interface NutritionImportCommitResult {
  imported: number;
  merged: number;
  replaced: number;
  totalItems: number;
}

/** A small server may need minutes for three years of another tracker. */
const timeout = 5 * MINUTE;

function formOf(file: File, source: HistorySourceId, { mealNames, shownNames, ...habits }: Habits) {
  const form = new FormData();
  form.append('file', file);
  form.append('source', source);
  form.append('mealNames', JSON.stringify(mealNames));
  form.append('shownNames', JSON.stringify(shownNames));
  for (const [name, value] of Object.entries(habits)) form.append(name, String(value));
  return form;
}

export const previewHistory = (...asked: Parameters<typeof formOf>) =>
  request<NutritionImportPreview>('POST', '/api/nutrition-import/preview', {
    body: formOf(...asked),
    timeout,
  });

export function commitHistory(onDuplicate: OnDuplicate, ...asked: Parameters<typeof formOf>) {
  const body = formOf(...asked);
  body.append('onDuplicate', onDuplicate);
  return request<NutritionImportCommitResult>('POST', '/api/nutrition-import/commit', {
    body,
    timeout,
    once: true,
  });
}
