import { roundTo } from '@/domain/arithmetic';
import type { Values } from './format';

/**
 * How this device writes numbers. Its own answer takes a slow phone a fifth of a second: so it is asked
 * once, behind the first screen, and the next start knows.
 */
interface Digits {
  language: string;
  separator: string;
  /** Some write 1500, but 15.000. */
  from: number;
  point: string;
}
const KEY = 'zv:digits';

/** Where it was never asked: a thin space means the same to everybody. */
const guess = (language: string): Digits => ({
  language: '',
  separator: language.startsWith('en') ? ',' : '\u202f',
  from: 1000,
  point: language.startsWith('en') ? '.' : ',',
});

function read(): Digits {
  // A server that writes a letter has no browser.
  const language = globalThis.navigator?.language ?? 'en';
  try {
    const kept = JSON.parse(localStorage.getItem(KEY) ?? 'null') as Digits | null;
    if (kept?.language === language && kept.point) return kept;
  } catch {
    // Without storage it is asked at each start.
  }
  return guess(language);
}

let atStart: Digits | undefined;
let learnt = $state.raw<Digits>();
const current = () => learnt ?? (atStart ??= read());

/** A number as the device writes it, rounded to so many decimals: "1,234.5". */
export function numberText(value: number, decimals = 1): string {
  const { separator, from, point } = current();
  const [whole = '', fraction] = String(roundTo(value, decimals)).split('.');
  const grouped = Math.abs(value) < from ? whole : whole.replace(/\B(?=(\d{3})+$)/g, separator);
  return fraction ? grouped + point + fraction : grouped;
}

/** The values of a sentence, its numbers as the device writes them. */
export const writtenOut = (values: Values = {}): Values =>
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
      // Without storage it is known until the page closes.
    }
  }, 5000);
}
