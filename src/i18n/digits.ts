import { roundTo } from '@/domain/arithmetic';
import type { TextValues } from './format';

/**
 * How this device writes numbers. To ask the browser takes a slow phone a fifth of a second, so only
 * those languages are asked for that no row below knows, and the answer is stored. It is never asked
 * later, so numbers don't change before people's eyes.
 */
interface Digits {
  language: string;
  separator: string;
  /** The smallest number with a separator. Some languages write 1500, but 15.000. */
  from: number;
  point: string;
}
const KEY = 'zv:digits';

/** How numbers are written in the languages of the app. The first row that fits counts. */
const USUAL: [languages: RegExp, separator: string, point: string, from?: number][] = [
  [/^de-(CH|LI)/, "'", '.'],
  // Elsewhere, above all in Europe, English has the signs of the country.
  [/^en(-(AU|CA|GB|HK|IE|IN|MT|MY|NG|NZ|PH|SG|US))?$/, ',', '.'],
  [/^es-(419|CU|DO|GT|HN|MX|NI|PA|PE|PR|SV|US)/, ',', '.'],
  [/^es(-(ES|GQ|PH))?$/, '.', ',', 10_000],
  [/^es-CR/, '\u00a0', ','],
  [/^es/, '.', ','],
  [/^(de-AT|ru)/, '\u00a0', ','],
  [/^de/, '.', ','],
  [/^fr(-FR)?$/, '\u202f', ','],
];

function ask(language: string): Digits {
  const signIn = (value: number) =>
    value.toLocaleString(language, { numberingSystem: 'latn' }).replace(/\d/g, '');
  return {
    language,
    separator: signIn(10_000),
    from: signIn(1000) ? 1000 : 10_000,
    point: signIn(0.5),
  };
}

function read(): Digits {
  // The server writes letters with this module, and it has no browser.
  const language = globalThis.navigator?.language ?? 'en';
  const usual = USUAL.find(([languages]) => languages.test(language));
  if (usual) {
    const [, separator, point, from = 1000] = usual;
    return { language, separator, from, point };
  }
  try {
    const stored = JSON.parse(localStorage.getItem(KEY) ?? 'null') as Digits | null;
    if (stored?.language === language && stored.point) return stored;
  } catch {
    // Without storage the browser is asked at each start.
  }
  const asked = ask(language);
  try {
    localStorage.setItem(KEY, JSON.stringify(asked));
  } catch {
    // As above.
  }
  return asked;
}

let digits: Digits | undefined;
const current = () => (digits ??= read());

/** Returns a number as the device writes it, such as "1,234.5", rounded to this many decimals. */
export function numberText(value: number, decimals = 1): string {
  const { separator, from, point } = current();
  const [whole = '', fraction] = String(roundTo(value, decimals)).split('.');
  const grouped = Math.abs(value) < from ? whole : whole.replace(/\B(?=(\d{3})+$)/g, separator);
  return fraction ? grouped + point + fraction : grouped;
}

/** Returns the values for a text, with all numbers as the device writes them. */
export const writtenOut = (values: TextValues = {}): TextValues =>
  Object.fromEntries(
    Object.entries(values).map(([name, value]) => [
      name,
      typeof value === 'number' ? numberText(value) : value,
    ]),
  );
