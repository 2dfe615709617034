import { NUTRIMENTS } from './nutrients';

/**
 * Matches numbers whose digits are grouped: "2,000", "2.000", "2 000", "2’000", and "1,00,000" in
 * India. A number that begins with 0, such as 0,125, has decimals instead.
 */
const GROUPED = /(?<![\d.,])[1-9]\d{0,2}([.,'’\s])(?:\d{2,3}\1)*\d{3}(?!\d)/g;

const withPoints = (text: string) => text.replaceAll(',', '.');
const digitsOf = (number: string) => number.replace(/\D/g, '');

/** Converts a typed or pasted text for a field that takes numbers. */
export const TYPED = {
  /** "1.250" has decimals. In "1.250,5", "1.250.000" and "1 250" nothing but thousands can be meant. */
  decimal: (text: string) =>
    withPoints(
      text.replace(GROUPED, (number, sign: string, at: number) => {
        const hasDecimals = /^[.,]/.test(text.slice(at + number.length));
        const isPoint = /[.,]/.test(sign) && number.split(sign).length === 2;
        return isPoint && !hasDecimals ? number : digitsOf(number);
      }),
    ),
  /**
   * For values that are often in the thousands: a comma or point before the last three digits
   * groups them.
   */
  thousands: (text: string) => withPoints(text.replace(GROUPED, digitsOf)),
};
export type NumberKind = keyof typeof TYPED;

const IN_THOUSANDS = new Set([
  'steps',
  'calories_out',
  ...NUTRIMENTS.filter(({ category, dv }) => category === 'energy' || (dv ?? 0) >= 1000).map(
    ({ id }) => id,
  ),
]);

/** Returns how the value of a nutrient or another goal is typed. */
export const numberKindOf = (id: string): NumberKind =>
  IN_THOUSANDS.has(id) ? 'thousands' : 'decimal';

/** Returns how water is typed: millilitres are often in the thousands, other units aren't. */
export const waterNumberKind = (unit: string): NumberKind =>
  unit === 'ml' ? 'thousands' : 'decimal';
