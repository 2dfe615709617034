import { knownUnit } from '../amount-said';
import { addDays, isDateKey } from '../dates';
import { lookupOffUnit } from '../food-sources/off-units';
import type { DateKey } from '../records';
import { unitBasis } from '../units';

/** A number with decimals, which ends at the next blank: "2.00 11.2 oz bottle" are two bottles. */
const WITH_DECIMALS = /^([\d'’\s]*?[\d.,'’]*[.,]\d+)(?![\d.,'’])\s*(.*)$/;

/** Splits "1.50 cup" into number and unit. Fractions can't be read, so they have no number. */
export function partsOfAmount(text: string): { count: string; unit: string } {
  const [, count = '', unit = ''] =
    WITH_DECIMALS.exec(text) ?? /^([\d.,'’\s]*\d)(?![\d\s]*\/)\s*(.*)$/.exec(text) ?? [];
  return { count, unit };
}

/** Returns the app's short name of a unit, such as "g" for "Grams" and "Gramm". Other words stay. */
export function unitFromFile(word: string): string {
  const known = knownUnit(word);
  const { standard, factor } = lookupOffUnit(word) ?? {};
  const isSame = factor === 1 && unitBasis(standard) && !/^pinch/i.test(word);
  return known ?? (isSame ? standard! : word);
}

/** Spreadsheets store dates as the number of days since this one. */
const DAY_0 = '1899-12-30';

/**
 * Returns a function that reads the dates of a file: 2026-03-05, 05.03.2026, 3/5/2026, or 46086,
 * which is how spreadsheets store a day. Whether the day or the month comes first follows from all
 * dates together. If they leave it open, `monthFirst` decides.
 */
export function dateReader(
  cells: Iterable<string>,
  monthFirst: boolean,
): (text: string) => DateKey | undefined {
  const parts = (text: string) =>
    /^(\d{1,2})([./-])\s?(\d{1,2})\2\s?(\d{4}|\d{2})\b/.exec(text.trim());
  let startsWithMonth = monthFirst;
  for (const cell of cells) {
    const [, first, sign, second] = parts(cell) ?? [];
    // Dates with full stops begin with the day everywhere.
    if (Number(first) > 12 || sign === '.') startsWithMonth = false;
    else if (Number(second) > 12) startsWithMonth = true;
    else continue;
    break;
  }
  return (text) => {
    const plain = text.trim();
    if (/^[2-7]\d{4}$/.test(plain)) return addDays(DAY_0, Number(plain));
    const found = parts(plain);
    const iso = /^(\d{4})[-/.](\d{1,2})[-/.](\d{1,2})/.exec(plain);
    if (!found && !iso) return undefined;
    const [year, month, day] = iso
      ? iso.slice(1)
      : startsWithMonth
        ? [found![4], found![1], found![3]]
        : [found![4], found![3], found![1]];
    const key = `${year!.padStart(4, '20')}-${month!.padStart(2, '0')}-${day!.padStart(2, '0')}`;
    return isDateKey(key) ? key : undefined;
  };
}

/** Reads "8:30 pm" as "20:30". The moments that this app exports stay moments. */
export function timeFromFile(text: string): string | undefined {
  const moment = /^\d{4}-\d\d-\d\dT\d\d:\d\d/.test(text.trim()) ? Date.parse(text) : NaN;
  if (!Number.isNaN(moment)) return new Date(moment).toISOString();
  const [, hour, minute, half] =
    /^(\d{1,2})[:.h](\d{2})(?:[:.]\d{2})?\s*(?:([ap])\.?m\.?)?$/i.exec(text.trim()) ?? [];
  if (!hour) return undefined;
  const later = half?.toLowerCase() === 'p' ? 12 : 0;
  const whole = half ? (Number(hour) % 12) + later : Number(hour);
  return whole < 24 ? `${String(whole).padStart(2, '0')}:${minute}` : undefined;
}
