/*
 * Reads numbers as other programs write them: "1,250.5", "1.250,5", "1 250,5" and "1’250.5" are the
 * same.
 */

/** Whether a cell is empty, or says in another way that there is no value. */
export const saysNothing = (text: string) => /^(n\/?a|[-–—]+)?$/i.test(text.trim());

export type DecimalSign = '.' | ',';

/**
 * Matches a number with this decimal sign. Thousands are separated by the other sign, an apostrophe
 * or any kind of space, but always by the same.
 */
const written = (decimal: DecimalSign, other: DecimalSign) =>
  new RegExp(
    `^[+-]?(?:[1-9]\\d{0,2}(?:([${other}'’\\s])\\d{3})(?:\\1\\d{3})*|\\d*)(?:\\${decimal}\\d*)?(?:e[+-]?\\d+)?$`,
    'i',
  );
const FORMS: Record<DecimalSign, RegExp> = { '.': written('.', ','), ',': written(',', '.') };

/** Reads a number with this decimal sign. */
function readAs(text: string, decimal: DecimalSign): number | undefined {
  if (!/\d/.test(text) || !FORMS[decimal].test(text)) return undefined;
  const parting = decimal === '.' ? /[,'’\s]/g : /[.'’\s]/g;
  const number = Number(text.replace(parting, '').replace(',', '.'));
  return Number.isFinite(number) ? number : undefined;
}

/** The decimal sign is decided after this many votes. */
const ENOUGH = 200;

/**
 * Finds the decimal sign of a file. Each number that can be read in one way only has a vote: "12,5" has one,
 * "1,370" has none. Without votes it is the usual sign.
 */
export function decimalSign<Usual>(cells: Iterable<string>, usual: Usual): DecimalSign | Usual {
  const votes = { '.': 0, ',': 0 };
  for (const cell of cells) {
    if (!/[.,]/.test(cell)) continue;
    const text = cell.trim();
    const [point, comma] = [readAs(text, '.'), readAs(text, ',')];
    if ((point === undefined) === (comma === undefined)) continue;
    votes[comma === undefined ? '.' : ','] += 1;
    if (votes['.'] + votes[','] >= ENOUGH) break;
  }
  if (votes['.'] === votes[',']) return usual;
  return votes['.'] > votes[','] ? '.' : ',';
}

/** Returns the sign between thousands for people who read this language: "." where 10,500 is "10.500". */
function thousandsSign(language: string): string {
  try {
    return /^10([.,])500$/.exec((10_500).toLocaleString(language))?.[1] ?? '';
  } catch {
    // A browser's language may be set to anything.
    return '';
  }
}

/** How the numbers in a table are written. */
export interface Writing {
  decimal: DecimalSign;
  /** Returns an energy as `writtenNumber` reads it. */
  energy: (text: string) => string;
}

/**
 * Finds out how somebody has written the numbers in a table. If nothing in it tells the decimal sign, "1.050"
 * is a usual energy where people group thousands so, but no usual weight.
 */
export function writingOf(cells: Iterable<string>, usual: DecimalSign, language: string): Writing {
  const sign = decimalSign(cells, undefined);
  const parting = sign ? '' : thousandsSign(language);
  // Both signs may be there equally often, so "350.5" still has decimals.
  const grouping = parting && new RegExp(`\\${parting}(?=\\d{3}(?!\\d))`, 'g');
  return {
    decimal: sign ?? usual,
    energy: (text) => (grouping ? text.replace(grouping, '') : text),
  };
}

/** Reads a number. The decimal sign of its file matters only where the number can be read in two ways. */
export function writtenNumber(text: string, decimal: DecimalSign): number | undefined {
  const plain = text.trim();
  return readAs(plain, decimal) ?? readAs(plain, decimal === '.' ? ',' : '.');
}
