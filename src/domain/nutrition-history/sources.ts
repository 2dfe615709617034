import type { TextKey } from '../text-key';

/** Which column says what, by the titles that it may have, in small letters and without a unit. */
export interface Columns {
  date: string[];
  name: string[];
  meal?: string[];
  brand?: string[];
  /** "1.50", or "1.50 cup" with the unit in it. */
  quantity?: string[];
  unit?: string[];
  time?: string[];
  notes?: string[];
  /** A line that was taken back says so here. */
  deleted?: string[];
}

export interface HistorySource {
  columns: Columns;
  /** Dates as 3/5/2026 begin with the month; else the person's settings say it. */
  monthFirst?: true;
  /** The export knows meals, no foods: each entry is named after its meal, and has this brand. */
  brand?: string;
  /** Nutrients that it gives as percent of somebody's daily value. */
  percentages?: readonly string[];
  /** The message for a file with the totals of days, which people export first. It names the right export. */
  onlyTotals?: TextKey;
}

/** Other trackers, by the files in which they hand out a person's days. */
export const HISTORY_SOURCES = {
  spreadsheet: {
    columns: {
      date: ['date', 'day'],
      name: ['name', 'food', 'food name'],
      meal: ['meal'],
      brand: ['brand'],
      quantity: ['quantity', 'amount'],
      unit: ['unit', 'units'],
      time: ['time'],
      notes: ['notes', 'note'],
    },
  },
  cronometer: {
    columns: {
      date: ['day', 'date'],
      name: ['food name'],
      meal: ['group'],
      quantity: ['amount'],
      time: ['time'],
    },
    brand: 'Cronometer',
    onlyTotals: 'settings_nutrition_import.sources.cronometer_only_totals',
  },
  loseit: {
    columns: {
      date: ['date'],
      name: ['name'],
      meal: ['type', 'meal'],
      quantity: ['quantity'],
      unit: ['units'],
      deleted: ['deleted'],
    },
    monthFirst: true,
  },
  mfp: {
    columns: { date: ['date'], name: [], meal: ['meal'], notes: ['note'] },
    brand: 'MyFitnessPal',
    percentages: ['vitamin-a', 'vitamin-c', 'calcium', 'iron'],
  },
} satisfies Record<string, HistorySource>;

export type HistorySourceId = keyof typeof HISTORY_SOURCES;

export const isHistorySource = (id: unknown): id is HistorySourceId =>
  typeof id === 'string' && Object.hasOwn(HISTORY_SOURCES, id);
