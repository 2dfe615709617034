/** Returns the number at the start of a typed text, or NaN. A comma may be the decimal sign. */
export const parseDecimal = (value: unknown): number =>
  typeof value === 'number'
    ? value
    : parseFloat(
        String(value ?? '')
          .trim()
          .replace(',', '.'),
      );

/** Returns the number at the start of a stored value, or 0 if there is none. */
export function toNumber(value: unknown): number {
  const number = typeof value === 'number' ? value : parseFloat(String(value));
  return Number.isFinite(number) ? number : 0;
}

/** Returns a stored amount, or the usual one if it is missing or not above 0. */
export function positiveOr(usual: number, value: unknown): number {
  const number = toNumber(value);
  return number > 0 ? number : usual;
}

export function roundTo(value: number, decimals: number): number {
  const factor = 10 ** decimals;
  return Math.round(value * factor) / factor;
}

/**
 * Writes a number as people on this device do. Without the language an English browser would write it in
 * English, even if its owner has chosen German.
 */
export const writtenHere = (value: number, options?: Intl.NumberFormatOptions): string =>
  value.toLocaleString(globalThis.navigator?.language, options);

/**
 * Writes a number with a fixed count of decimals, as people on this device do: "1.50" or "1,50".
 * Whole numbers don't ask the device, because a slow phone needs a moment for that the first time.
 */
export const withDecimals = (value: number, decimals: number): string =>
  decimals
    ? writtenHere(roundTo(value, decimals), {
        minimumFractionDigits: decimals,
        useGrouping: false,
        signDisplay: 'negative',
      })
    : String(roundTo(value, 0));

/**
 * Gives a number that `withDecimals` has written the decimal sign that its reader is used to: a server writes
 * to people in many countries. `number` writes any number for them.
 */
export const signedFor = (number: (value: number) => string, text: string): string =>
  text.replace(/(?<=\d)[.,](?=\d)/, number(0.5).charAt(1));

export const mean = (values: readonly number[]) =>
  values.reduce((sum, value) => sum + value, 0) / values.length;

/**
 * Splits a calculation into operators and numbers. Any other character counts on its own. A zero
 * before other digits is a number of its own.
 */
const TOKENS = /\*\*|\+\+|--|(?:0|[1-9]\d*)(?:\.\d*)?|\.\d+|./g;

/**
 * Evaluates a calculation. A sum consists of products, a product of factors, and a factor is a
 * signed operand or a power. An operand is a number or a sum in brackets.
 */
function evaluate(text: string): number {
  const tokens = text.match(TOKENS) ?? [];
  const next = (...wanted: string[]) =>
    wanted.includes(tokens[0] ?? 'end') ? tokens.shift() : undefined;

  function sum(): number {
    let value = product();
    for (let sign; (sign = next('+', '-'));) value += sign === '+' ? product() : -product();
    return value;
  }
  function product(): number {
    let value = factor();
    for (let sign; (sign = next('*', '/'));)
      value = sign === '*' ? value * factor() : value / factor();
    return value;
  }
  function factor(): number {
    return signed() ?? power();
  }
  function signed(): number | undefined {
    const sign = next('+', '-');
    if (!sign) return undefined;
    const value = signed() ?? operand();
    return sign === '-' ? -value : value;
  }
  function power(): number {
    const base = operand();
    return next('**') ? base ** factor() : base;
  }
  function operand(): number {
    if (!next('(')) {
      const token = tokens.shift();
      if (!token || !/\d/.test(token)) throw new SyntaxError();
      return Number(token);
    }
    const value = sum();
    if (!next(')')) throw new SyntaxError();
    return value;
  }

  const value = sum();
  if (tokens.length) throw new SyntaxError();
  return value;
}

/** Returns the value of a number or of a small calculation, such as "120 + 35". */
export function parseExpression(text: string): number {
  let value: number;
  try {
    value = evaluate(text.replace(/[^\d+\-*/.()]/g, ''));
  } catch {
    return toNumber(text);
  }
  return Number.isFinite(value) ? value : 0;
}

/** Writes "1 1/2" and "1½" as a sum. In "1 200/2" the blank groups the thousands. */
const addFractions = (text: string) =>
  text
    .replace(
      /(?<![\d.])(\d*)\s*([¼-¾⅐-⅞])/g,
      (_, whole, sign) => `(${whole || 0}+${sign.normalize('NFKD').replace('⁄', '/')})`,
    )
    .replace(/(?<![\d.])(\d+)\s+(\d{1,2}\s*\/\s*\d{1,2})(?![\d.])/g, '($1+$2)');

/**
 * Returns the value of a number field: "12,5", "1 1/2", or a small calculation such as "120 + 35".
 * Returns NaN for anything else.
 */
export function readNumber(value: unknown): number {
  const typed = addFractions(String(value ?? '').replaceAll(',', '.'));
  return /\d[\s)]*[-+*/(]/.test(typed) ? parseExpression(typed) : parseDecimal(typed);
}
