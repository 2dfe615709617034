/*
 * Checks how dates and times are typed, shown and read, which formats a language starts with, and
 * which months and years the calendar offers. Dates pass through the mask first and are then
 * converted, in the way a person's typing would be.
 */
import { expect, it } from 'vitest';
import { addMonths, canGoBack, canGoOn, datesOfMonth, yearsOffered } from './calendar';
import { dateFormatOf, dateToText, maskDate, textToDate } from './date-text';
import { datesOfWeek } from './week';
import { formatsOf, KNOWN_FORMATS } from './language-formats';
import { fromTwelve, readTime, timeFormatOf, timeToText, toTwelve } from './time-text';

// A row has the format, the typed text, the text after the mask and the resulting date. The date
// is null if the text is no date, and empty if nothing was typed.
it.each([
  ['EU', '03042025', '03/04/2025', '2025-04-03'],
  ['US', '03042025', '03/04/2025', '2025-03-04'],
  ['ISO', '20250403', '2025-04-03', '2025-04-03'],
  ['natural', '20250403', '2025-04-03', '2025-04-03'],
  ['', '20250403', '2025-04-03', '2025-04-03'],
  ['US', ' 2025-04-03 ', '2025-04-03', '2025-04-03'],
  ['EU', '31022025', '31/02/2025', null],
  ['US', '13012025', '13/01/2025', null],
  ['US', '0304', '03/04', null],
  ['US', '1/2/2025', '01/02/2025', '2025-01-02'],
  ['EU', '1.12.2025', '01/12/2025', '2025-12-01'],
  ['ISO', '2025-1-2', '2025-01-2', '2025-01-02'],
  ['US', '', '', ''],
])('typed in %s, %s shows as %s and is %s', (format, typed, shown, date) => {
  expect(maskDate(typed, format)).toBe(shown);
  expect(textToDate(shown, format)).toBe(date);
  // A real date must survive being written out and read again.
  if (date) expect(textToDate(dateToText(date, format), format)).toBe(date);
});

it('dates and times follow the language until somebody chooses a format', () => {
  const languages = ['de-DE', 'en-GB', 'en-US', 'en', 'hu', 'not a language', ''];
  // An invalid language makes `Intl` throw, which leads to US, and the empty text is replaced with
  // en-US. Hungarian puts the year first, hence ISO.
  expect(languages.map(dateFormatOf)).toEqual(['EU', 'EU', 'US', 'US', 'ISO', 'US', 'US']);
  const clocks = languages.map((language) => timeFormatOf(language).slice(0, 2)).join(' ');
  expect(clocks).toBe('24 24 12 12 24 12 12');
});

it('the formats of common languages are known without a question to the browser', () => {
  // The values of `KNOWN_FORMATS` are lists of languages with spaces between them.
  const common = Object.values(KNOWN_FORMATS).join(' ').split(' ');
  for (const language of [...common, 'hu', 'not a language'])
    expect({ language, ...formatsOf(language) }).toEqual({
      language,
      date: dateFormatOf(language),
      time: timeFormatOf(language),
    });
});

it('the calendar’s pages go on over the end of a year, and one page past its limits', () => {
  // Months count from 0, so 11 is December.
  expect(addMonths({ year: 2025, month: 0 }, -1)).toEqual({ year: 2024, month: 11 });
  expect(addMonths({ year: 2025, month: 11 }, 1)).toEqual({ year: 2026, month: 0 });
  const march = { year: 2025, month: 2 };
  const april = { year: 2025, month: 3 };
  // With a limit in March, April can still be opened from March, but nothing after it. Going back
  // works the same way.
  expect([march, april].map((shown) => canGoOn(shown, '2025-03-10'))).toEqual([true, false]);
  expect([march, april].map((shown) => canGoBack(shown, '2025-04-30'))).toEqual([false, true]);
  expect(datesOfMonth({ year: 2024, month: 1 }).at(-1)).toBe('2024-02-29');
  // 1 March 2025 is a Saturday, so it comes last in a week that begins on Sunday.
  expect(datesOfWeek(datesOfMonth(march)[0]!).at(-1)).toBe('2025-03-01');
});

it.each([
  ['', '', 2016, 2037],
  ['', '2025-03-10', 1925, 2029],
  ['2020-01-01', '', 2020, 2124],
  ['2020-01-01', '2025-03-10', 2020, 2025],
])('between "%s" and "%s" offers the years %i to %i', (min, max, first, last) => {
  // The current year is passed in, so the result doesn't depend on the clock. The length reveals a
  // gap between the first and last year.
  const years = yearsOffered(min, max, 2026);
  expect([years[0], years.at(-1), years.length]).toEqual([first, last, last - first + 1]);
});

it('times are read and shown with the 12-hour clock', () => {
  expect(timeToText('13:05', 'a. m./p. m.')).toBe('1:05 p. m.');
  expect(['7:00', '3:08 AM', '12:30 AM', '1:05 PM', 'noon'].map(readTime)).toEqual([
    '07:00',
    '03:08',
    '00:30',
    '13:05',
    undefined,
  ]);
  expect(['00:30', '12:00', '13:05'].map((time) => timeToText(time, '12h'))).toEqual([
    '12:30 AM',
    '12:00 PM',
    '1:05 PM',
  ]);
  // The loop includes 0 and 12, which both show as 12 and differ only in AM and PM.
  for (let hour = 0; hour < 24; hour++) expect(fromTwelve(...toTwelve(hour))).toBe(hour);
});
