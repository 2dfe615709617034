import { isDateKey, noonOf } from './dates';
import type { DateKey } from './records';
import type { Sentence } from './text-key';

/** The setting `dateFormat`: one of these, or one that is typed as YYYY-MM-DD. */
type Format = string;

const PATTERNS = {
  US: 'MM/DD/YYYY',
  EU: 'DD/MM/YYYY',
  ISO: 'YYYY-MM-DD',
};
type Typed = keyof typeof PATTERNS;

const isTyped = (format: Format): format is Typed => Object.hasOwn(PATTERNS, format);
/** How a date is typed. People read its pattern in the letters of their language. */
export const typedFormat = (format: Format): Typed => (isTyped(format) ? format : 'ISO');

/** Returns the usual date format of a language, for people who haven't chosen one. */
export function dateFormatOf(language: string): Typed {
  try {
    const parts = new Intl.DateTimeFormat(language || 'en-US').formatToParts(noonOf('2025-04-03'));
    const first = parts.find(({ type }) => type !== 'literal')!.type;
    if (first === 'year') return 'ISO';
    if (first === 'day') return 'EU';
  } catch {
    // A browser's language may be set to anything.
  }
  return 'US';
}

/** Returns a date in the format in which it is typed, or the empty text for anything else. */
export function dateToText(value: unknown, format: Format): string {
  if (!isDateKey(value)) return '';
  const [year, month, day] = value.split('-') as [string, string, string];
  return PATTERNS[typedFormat(format)]
    .replace('YYYY', year)
    .replace('MM', month)
    .replace('DD', day);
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
  const pattern = PATTERNS[typedFormat(format)];
  const cuts = pattern.startsWith('Y') ? [4, 6] : [2, 4];
  return [digits.slice(0, cuts[0]), digits.slice(cuts[0], cuts[1]), digits.slice(cuts[1])]
    .filter(Boolean)
    .join(/\W/.exec(pattern)![0]);
}

/** Returns the typed date, the empty text if there is none, or null if it isn't a date. */
export function textToDate(text: string, format: Format): DateKey | null {
  const typed = text.trim().replace(/-(\d)$/, '-0$1');
  if (!typed || isDateKey(typed)) return typed;
  const [, first, second, year] = /^(\d{1,2})[/.](\d{1,2})[/.](\d{4})$/.exec(typed) ?? [];
  if (!first || !second) return null;
  const [month, day] = PATTERNS[typedFormat(format)].startsWith('D')
    ? [second, first]
    : [first, second];
  const date = `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`;
  return isDateKey(date) ? date : null;
}

/** Returns why a field refuses a date. `date` is null if the typed text isn't a date. */
export function dateProblem(
  date: DateKey | null,
  { min, max }: { min: DateKey; max: DateKey },
  format: Format,
): Sentence | null {
  if (date === null) return { key: 'calendar.no_date' };
  if (min && date < min)
    return { key: 'calendar.too_early', values: { date: dateToText(min, format) } };
  if (max && date > max)
    return { key: 'calendar.too_late', values: { date: dateToText(max, format) } };
  return null;
}
