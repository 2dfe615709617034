import type { TextKey } from '../text-key';

/** The titles that each column may have, in lower case and without a unit. */
export interface Columns {
  date: string[];
  name: string[];
  meal?: string[];
  brand?: string[];
  /** The amount, such as "1.50", or "1.50 cup" with its unit. */
  quantity?: string[];
  unit?: string[];
  time?: string[];
  notes?: string[];
  /** The column that marks deleted lines. */
  deleted?: string[];
}

export interface HistorySource {
  columns: Columns;
  /**
   * Whether dates such as 3/5/2026 begin with the month. If it is missing, the person's settings
   * decide.
   */
  monthFirst?: true;
  /** For exports with meals but no foods. Each entry is named after its meal, and gets this brand. */
  brand?: string;
  /** Nutrients whose values are percentages of a daily value. */
  percentages?: readonly string[];
  /**
   * The message for a file that contains only the totals of days, which many people export first.
   * It names the right export.
   */
  onlyTotals?: TextKey;
}

/** The other trackers whose exports can be read. */
export const HISTORY_SOURCES = {
  // People write the titles of their own spreadsheet in their own language.
  spreadsheet: {
    columns: {
      date: ['date', 'day', 'fecha', 'día', 'datum', 'tag', 'дата', 'день'],
      name: ['name', 'food', 'food name', 'nombre', 'alimento', 'lebensmittel', 'название'],
      meal: ['meal', 'comida', 'mahlzeit', 'приём пищи', 'прием пищи'],
      brand: ['brand', 'marca', 'marke', 'бренд', 'марка'],
      quantity: ['quantity', 'amount', 'cantidad', 'menge', 'количество'],
      unit: ['unit', 'units', 'unidad', 'einheit', 'единица'],
      time: ['time', 'hora', 'uhrzeit', 'время'],
      notes: ['notes', 'note', 'notas', 'notizen', 'заметки'],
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
