import { isDateKey, noonOf } from './dates';
import type { DateKey } from './records';
import type { Sentence } from './text-key';

/** The setting `dateFormat`: "US", "EU", or one that is typed as YYYY-MM-DD. */
type Format = string;

const slashed = (format: Format) => format === 'US' || format === 'EU';

export const datePattern = (format: Format) =>
  format === 'US' ? 'MM/DD/YYYY' : format === 'EU' ? 'DD/MM/YYYY' : 'YYYY-MM-DD';

/** Returns the usual date format of a language, for people who haven't chosen one. */
export function dateFormatOf(language: string): 'US' | 'EU' | 'ISO' {
  let written = 'month';
  try {
    const parts = new Intl.DateTimeFormat(language || 'en-US').formatToParts(noonOf('2025-04-03'));
    written = parts.find(({ type }) => type !== 'literal')!.type;
  } catch {
    // A browser's language may be set to anything.
  }
  return written === 'day' ? 'EU' : written === 'year' ? 'ISO' : 'US';
}

/** Returns a date in the format in which it is typed, or the empty text for anything else. */
export function dateToText(value: unknown, format: Format): string {
  if (!isDateKey(value)) return '';
  const [year, month, day] = value.split('-') as [string, string, string];
  return datePattern(format).replace('YYYY', year).replace('MM', month).replace('DD', day);
}

/**
 * Adds the separators while a date is typed. A separator after a single digit adds a zero before
 * that digit. A date that is pasted as YYYY-MM-DD stays as it is.
 */
export function maskDate(text: string, format: Format): string {
  if (isDateKey(text.trim())) return text.trim();
  const digits = text
    .replace(/\b\d(?=\D)/g, '0$&')
    .replace(/\D/g, '')
    .slice(0, 8);
  const [cuts, sign] = slashed(format) ? [[2, 4], '/'] : [[4, 6], '-'];
  return [digits.slice(0, cuts[0]), digits.slice(cuts[0], cuts[1]), digits.slice(cuts[1])]
    .filter(Boolean)
    .join(sign);
}

/** Returns the typed date, the empty text if there is none, or null if it isn't a date. */
export function textToDate(text: string, format: Format): DateKey | null {
  const typed = text.trim().replace(/-(\d)$/, '-0$1');
  if (!typed || isDateKey(typed)) return typed;
  const [, first, second, year] = /^(\d{1,2})\/(\d{1,2})\/(\d{4})$/.exec(typed) ?? [];
  if (!first || !second) return null;
  const [month, day] = format === 'EU' ? [second, first] : [first, second];
  const date = `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`;
  return isDateKey(date) ? date : null;
}

/** Returns why a field refuses a date. `date` is null if the typed text isn't a date. */
export function dateProblem(
  date: DateKey | null,
  { min, max }: { min: DateKey; max: DateKey },
  format: Format,
): Sentence | null {
  if (date === null) return { key: 'calendar.no_date', values: { order: datePattern(format) } };
  if (min && date < min)
    return { key: 'calendar.too_early', values: { date: dateToText(min, format) } };
  if (max && date > max)
    return { key: 'calendar.too_late', values: { date: dateToText(max, format) } };
  return null;
}
