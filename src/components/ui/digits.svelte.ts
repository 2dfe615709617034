/**
 * How this device groups digits. Its own answer takes a slow phone a fifth of a second: so it is asked
 * once, behind the first screen, and the next start knows.
 */
interface Grouping {
  language: string;
  separator: string;
  /** Some write 1500, but 15.000. */
  from: number;
}
const KEY = 'zv:digits';

/** Where it was never asked: a thin space means the same to everybody. */
const guess = (language: string): Grouping => ({
  language: '',
  separator: language.startsWith('en') ? ',' : '\u202f',
  from: 1000,
});

function read(): Grouping {
  const { language } = navigator;
  try {
    const kept = JSON.parse(localStorage.getItem(KEY) ?? 'null') as Grouping | null;
    if (kept?.language === language) return kept;
  } catch {
    // Without storage it is asked at each start.
  }
  return guess(language);
}

let atStart: Grouping | undefined;
let learnt = $state.raw<Grouping>();
const current = () => learnt ?? (atStart ??= read());

export function groupDigits(value: number): string {
  const { separator, from } = current();
  return Math.abs(value) < from
    ? String(value)
    : String(value).replace(/\B(?=(\d{3})+$)/g, separator);
}

function ask(language: string): Grouping {
  const separatorIn = (value: number) =>
    value.toLocaleString(language, { numberingSystem: 'latn' }).replace(/\d/g, '');
  return { language, separator: separatorIn(10_000), from: separatorIn(1000) ? 1000 : 10_000 };
}

export function learnGrouping(): void {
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
