import { knownUnit } from '../amount-said';
import { readNumber } from '../arithmetic';
import { addDays, isDateKey } from '../dates';
import { lookupOffUnit } from '../food-sources/off-units';
import { DAYS_A_WEEK } from '../lengths-of-time';
import type { DateKey } from '../records';
import { foldSearchText } from '../search';
import { unitBasis } from '../units';
import { weekdayReader } from './weekdays';

/** A number with decimals, which ends at the next blank: "2.00 11.2 oz bottle" are two bottles. */
const WITH_DECIMALS = /^([\d'’\s]*?[\d.,'’]*[.,]\d+)(?![\d.,'’])\s*(.*)$/;

/** "ca. 300", "~300" and "< 0.5" */
const ABOUT =
  /^\s*([~≈<≤]|(ca|circa|about|around|approx|etwa|ungefähr|rund|aprox|un[ao]s|env|environ|около|примерно|прим)(?!\p{L})\.?)\s*(?=\d)/iu;

/** Splits "1.50 cup" into number and unit. "1/2" and "150-200 g" have no number here. */
export function partsOfAmount(written: string): { count: string; unit: string } {
  const text = written.replace(ABOUT, '');
  const [, count = '', unit = ''] =
    WITH_DECIMALS.exec(text) ??
    /^([\d.,'’\s]*\d)(?![\d\s]*(?:\/|[-–]\s*\d))\s*(.*)$/.exec(text) ??
    [];
  return { count, unit };
}

/** "1/2", "1 1/2" and "½", but not "12/5/30" */
const FRACTION = /^\s*(?:(?:\d+\s+)?\d{1,2}\/\d{1,2}|\d*\s?[¼-¾⅐-⅞])(?![\d/.,])/;

/** Splits an amount that may be a fraction: "1 1/2 cups". */
export function partsOfPortion(text: string): { count: string; unit: string } {
  const [fraction] = FRACTION.exec(text) ?? [];
  if (!fraction) return partsOfAmount(text);
  // A decimal sign would count as the one of the file.
  const count = `${Math.round(readNumber(fraction) * 10_000)}e-4`;
  return { count, unit: text.slice(fraction.length).trim() };
}

/** What people write behind a unit, as in "250 ml (1 glass)". */
const REMARK = /\s*\(.*\)$|\.$/;

/** Returns the app's short name of a unit, such as "g" for "Grams" and "Gramm". Other words stay. */
export function unitFromFile(written: string): string {
  const word = written.replace(REMARK, '');
  const known = /^x$/i.test(word) ? 'serving' : knownUnit(word);
  const { standard, factor } = lookupOffUnit(word) ?? {};
  const isSame = factor === 1 && unitBasis(standard) && !/^pinch/i.test(word);
  return known ?? (isSame ? standard! : written);
}

/** Spreadsheets store dates as the number of days since this one. */
const DAY_0 = '1899-12-30';

/** How the names of the months begin, in the languages of the app. */
const MONTHS = [
  ...[
    'jan|ene|янв',
    'fe[bv]|фев',
    'mar(?!di|tes)|mrz|мар',
    'a[pbv]r|апр',
    'ma[iy]|ма[ия]',
    'jui?n|июн',
  ],
  ...['jui?l|июл', 'a[uo][gu]|ago|авг', 'se[pt]|сен', 'o[ck]t|окт', 'nov|ноя', 'de[cz]|dic|дек'],
].map((names) => new RegExp(`^(${names})`));
const monthCalled = (name: string) => MONTHS.findIndex((names) => names.test(name)) + 1;

/** What a date in words says. The year may be missing. */
function partsInWords(text: string) {
  const plain = foldSearchText(text).trim();
  const [, day, name = '', year = ''] =
    /(?<!\d)(\d{1,2})(?:st|nd|rd|th|er|º)?[\s.-]*(?:de )?(\p{L}{3,})[\s.,-]*(?:del? )?(\d{4}|\d\d)?(?!\d|:)/u.exec(
      plain,
    ) ?? [];
  if (day && monthCalled(name)) return { day, month: String(monthCalled(name)), year };
  const [, first = '', second, last = ''] =
    /(\p{L}{3,})\.? (\d{1,2})(?:st|nd|rd|th)?(?!\d|:)(?:,? (\d{4}))?/u.exec(plain) ?? [];
  return second && monthCalled(first)
    ? { day: second, month: String(monthCalled(first)), year: last }
    : undefined;
}

/** The parts of "3/5/2026", whichever of them is the month. */
interface InDigits {
  first: string;
  sign: string;
  second: string;
  year?: string;
}

/** Weekdays before a date, as in "Mo, 21.12.2026". */
const WEEKDAY = /^\p{L}+[.,]*\s+(?=\d)/u;

/**
 * Returns a function that reads the dates of a file: 2026-03-05, 05.03.2026, 3/5/2026, "5 March",
 * or 46086, which is how spreadsheets store a day. Whether the day or the month comes first follows
 * from all dates together. If they leave it open, `monthFirst` decides, unless that means days that are
 * still far away or months apart. A date without a year is the last one until `today`, and a weekday alone is one of the
 * last week.
 */
export function dateReader(
  cells: readonly string[],
  { monthFirst, today }: { monthFirst: boolean; today: DateKey },
): (text: string) => DateKey | undefined {
  const inDigits = (text: string) =>
    /^(?<first>\d{1,2})(?<sign>[./-])\s?(?<second>\d{1,2})(?:\2\s?(?<year>\d{4}|\d{2})?)?(?![\d./-])/.exec(
      text.trim().replace(WEEKDAY, ''),
    )?.groups as InDigits | undefined;
  const ofWeekday = weekdayReader(cells, today);
  const numbers = [...new Set(cells)].flatMap((cell) => inDigits(cell) ?? []);
  function dateOf(year = '', month = '', day = ''): DateKey | undefined {
    const rest = `-${month.padStart(2, '0')}-${day.padStart(2, '0')}`;
    const thisYear = today.slice(0, 4);
    const last = thisYear + rest > today ? String(Number(thisYear) - 1) : thisYear;
    const key = (year ? year.padStart(4, '20') : last) + rest;
    return isDateKey(key) ? key : undefined;
  }
  const inOrder = (isMonthFirst: boolean, { first, second, year }: InDigits) =>
    isMonthFirst ? dateOf(year, first, second) : dateOf(year, second, first);

  function isMonthFirst(): boolean {
    // Dates with full stops begin with the day everywhere.
    const telling = numbers.find(
      ({ first, sign, second }) => sign === '.' || Number(first) > 12 || Number(second) > 12,
    );
    if (telling) return telling.sign !== '.' && Number(telling.first) <= 12;
    // People log most days, and plan only the next ones. In the wrong order, neighbours are months apart.
    const nextWeek = addDays(today, DAYS_A_WEEK);
    function oddity(order: boolean): number {
      const dates = numbers.flatMap((date) => inOrder(order, date) ?? []).sort();
      const hasGap = dates.some((date, at) => at && date > addDays(dates[at - 1]!, DAYS_A_WEEK));
      return Number(dates.at(-1)! > nextWeek) * 2 + Number(hasGap);
    }
    return oddity(monthFirst) > oddity(!monthFirst) ? !monthFirst : monthFirst;
  }
  const startsWithMonth = isMonthFirst();

  return (text) => {
    const plain = text.trim().replace(WEEKDAY, '');
    if (/^[2-7]\d{4}$/.test(plain)) return addDays(DAY_0, Number(plain));
    const [, ...iso] = /^(\d{4})[-/.](\d{1,2})[-/.](\d{1,2})/.exec(plain) ?? [];
    if (iso.length) return dateOf(...(iso as [string, string, string]));
    const date = inDigits(plain);
    if (date) return inOrder(startsWithMonth, date);
    const said = partsInWords(text);
    return said ? dateOf(said.year, said.month, said.day) : ofWeekday(text);
  };
}

/** Reads "8:30 pm" as "20:30". The moments that this app exports stay moments. */
export function timeFromFile(text: string): string | undefined {
  const moment = /^\d{4}-\d\d-\d\dT\d\d:\d\d/.test(text.trim()) ? Date.parse(text) : NaN;
  if (!Number.isNaN(moment)) return new Date(moment).toISOString();
  const [, hour, minute, half] =
    /^(\d{1,2})(?:[:.h](\d{2})(?:[:.]\d{2})?|\s?h|(?=\s*(?:[ap]|uhr)))\s*(?:([ap])\.?m\.?|uhr|h)?$/i.exec(
      text.trim(),
    ) ?? [];
  if (!hour) return undefined;
  const later = half?.toLowerCase() === 'p' ? 12 : 0;
  const whole = half ? (Number(hour) % 12) + later : Number(hour);
  return whole < 24 ? `${String(whole).padStart(2, '0')}:${minute ?? '00'}` : undefined;
}
