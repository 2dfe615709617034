import { roundTo } from '@/domain/arithmetic';
import type { TextValues } from './format';

/**
 * How this device writes numbers. To ask the browser takes a slow phone a fifth of a second, so
 * that happens once, after the first screen, and the answer is stored for the next start.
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
const USUAL: [language: RegExp, separator: string, point: string, from?: number][] = [
  [/^(de|en)-(CH|LI)/, "'", '.'],
  [/^it-CH/, "'", '.', 10_000],
  [/^(en|es-(419|CU|DO|GT|HN|MX|NI|PA|PE|PR|SV|US))/, ',', '.'],
  [/^es(-(ES|GQ|PH))?$/, '.', ',', 10_000],
  [/^es-CR/, '\u00a0', ','],
  [/^es/, '.', ','],
  [/^(de-AT|ru)/, '\u00a0', ','],
  [/^de/, '.', ','],
];
/**
 * Returns what is used until the browser was asked, so that numbers don't change before people's
 * eyes. Everybody understands a thin space between thousands.
 */
function guess(language: string): Digits {
  const [, separator = '\u202f', point = ',', from = 1000] =
    USUAL.find(([usual]) => usual.test(language)) ?? [];
  return { language: '', separator, from, point };
}

function read(): Digits {
  // The server writes letters with this module, and it has no browser.
  const language = globalThis.navigator?.language ?? 'en';
  try {
    const known = JSON.parse(localStorage.getItem(KEY) ?? 'null') as Digits | null;
    if (known?.language === language && known.point) return known;
  } catch {
    // Without storage the browser is asked at each start.
  }
  return guess(language);
}

let atStart: Digits | undefined;
let learnt = $state.raw<Digits>();
const current = () => learnt ?? (atStart ??= read());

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

export function learnDigits(): void {
  const { language } = navigator;
  if (current().language === language) return;
  setTimeout(() => {
    learnt = ask(language);
    try {
      localStorage.setItem(KEY, JSON.stringify(learnt));
    } catch {
      // Without storage the answer is known until the page closes.
    }
  }, 5000);
}
