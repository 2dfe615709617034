import { splitCsvFields, splitCsvRecords } from '../csv';
import { NUTRIMENTS } from '../nutrients';
import type { DateKey, NutritionMap } from '../records';
import { nutrientColumn, plainTitle } from './nutrients';
import { HISTORY_SOURCES, type Columns, type HistorySource, type HistorySourceId } from './sources';
import { dateReader, numberReader } from './values';
import { SaidError } from '../text-key';

export { HISTORY_SOURCES, isHistorySource, type HistorySourceId } from './sources';

/** One entry of the other tracker. */
export interface HistoryItem {
  date: DateKey;
  /** As it is called there; empty where the file doesn't say. */
  meal: string;
  name: string;
  brand: string;
  /** So much was eaten; the nutrition is that of all of it. */
  portion: number;
  unit: string;
  nutrition: NutritionMap;
  /** "08:30". */
  time: string;
  notes: string;
}

/** Spreadsheets of some countries keep the comma for numbers. */
function separatorOf(header: string): string {
  const count = (sign: string) => header.split(sign).length;
  return [',', ';', '\t'].reduce((best, sign) => (count(sign) > count(best) ? sign : best));
}

const clock = (text: string) => {
  const [, hour, minute, half] = /^(\d{1,2}):(\d{2})(?::\d{2})?\s*([ap]m)?$/i.exec(text) ?? [];
  if (!hour) return '';
  const later = half?.toLowerCase() === 'pm' ? 12 : 0;
  const whole = half ? (Number(hour) % 12) + later : Number(hour);
  return whole < 24 ? `${String(whole).padStart(2, '0')}:${minute}` : '';
};

/**
 * What another tracker's file tells of a person's days. Lines without a day or without energy say nothing
 * of food: totals, exercise, remarks.
 */
export function readHistory(
  id: HistorySourceId,
  text: string,
  { monthFirst }: { monthFirst: boolean },
): HistoryItem[] {
  const source: HistorySource = HISTORY_SOURCES[id];
  const separator = separatorOf(splitCsvRecords(text.slice(0, 20_000))[0] ?? '');
  const [titles = [], ...rows] = splitCsvRecords(text, separator).map((record) =>
    splitCsvFields(record, separator),
  );
  const plain = titles.map(plainTitle);
  const placeOf = (field: keyof Columns) =>
    (source.columns[field] ?? []).map((title) => plain.indexOf(title)).find((at) => at >= 0) ?? -1;
  const nutrients = titles.flatMap((title, at) => {
    const column = nutrientColumn(title);
    return column ? [{ ...column, at }] : [];
  });
  const [date, name, meal] = [placeOf('date'), placeOf('name'), placeOf('meal')];
  if (date < 0 || !nutrients.some((one) => one.id === 'calories') || (name < 0 && meal < 0))
    throw new SaidError('This file has no columns for the date, the name and the calories.', {
      key: 'server.file_without_columns',
    });

  const day = dateReader(
    rows.map((row) => row[date] ?? ''),
    source.monthFirst ?? monthFirst,
  );
  const number = numberReader(
    rows.flatMap((row) => nutrients.map(({ at }) => row[at] ?? '')),
    separator === ';',
  );
  const places = {
    brand: placeOf('brand'),
    quantity: placeOf('quantity'),
    unit: placeOf('unit'),
    amount: placeOf('amount'),
    time: placeOf('time'),
    notes: placeOf('notes'),
    deleted: placeOf('deleted'),
  };

  function nutritionOf(row: string[]): NutritionMap {
    const nutrition: NutritionMap = {};
    for (const { id, at, factor } of nutrients) {
      const value = number(row[at] ?? '');
      if (value === undefined || value < 0) continue;
      const daily = NUTRIMENTS.find((one) => one.id === id)?.dv ?? 0;
      const share = source.percentages?.includes(id) ? daily / 100 : factor;
      nutrition[id] = Number((value * share).toFixed(4));
    }
    return nutrition;
  }

  return rows.flatMap((row) => {
    const cell = (at: number) => row[at]?.trim() ?? '';
    const on = day(cell(date));
    const nutrition = nutritionOf(row);
    const called = cell(name) || (name < 0 ? cell(meal) : '');
    const isGone = /^(true|1|yes)$/i.test(cell(places.deleted));
    if (!on || nutrition.calories === undefined || !called || isGone) return [];
    const [, count = '', measure = ''] = /^([\d.,]+)\s*(.*)$/.exec(cell(places.amount)) ?? [];
    return {
      date: on,
      meal: cell(meal),
      name: called,
      brand: cell(places.brand) || (name < 0 ? (source.brand ?? '') : ''),
      portion: number(count || cell(places.quantity)) || 1,
      unit: measure || cell(places.unit) || 'serving',
      nutrition,
      time: clock(cell(places.time)),
      notes: cell(places.notes),
    };
  });
}

/** For comparing meal names: case and a plural's "s" make no difference. */
const sound = (name: string) => name.trim().toLowerCase().replace(/s$/, '');

/** The meal that a label means; without one of its name, the last. */
export function mealOf(label: string, mealNames: readonly string[]) {
  const place = mealNames.findIndex((name) => sound(name) === sound(label));
  return { meal: place < 0 ? mealNames.length - 1 : place, isKnown: place >= 0 || !label };
}
