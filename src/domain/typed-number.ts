import { NUTRIMENTS } from './nutrients';

/**
 * Digits in groups, as screens write them: "2,000", "2.000", "2 000", "2’000", and "1,00,000" in India. A
 * number that begins with 0, such as 0,125, has decimals.
 */
const GROUPED = /(?<![\d.,])[1-9]\d{0,2}([.,'’\s])(?:\d{2,3}\1)*\d{3}(?!\d)/g;

const withPoints = (text: string) => text.replaceAll(',', '.');

/** What stands in a field for numbers after somebody has typed or pasted a text into it. */
export const TYPED = {
  decimal: withPoints,
  /** For what people have thousands of: a comma or point before three last digits groups them. */
  thousands: (text: string) =>
    withPoints(text.replace(GROUPED, (number) => number.replace(/\D/g, ''))),
};
export type NumberKind = keyof typeof TYPED;

const IN_THOUSANDS = new Set([
  ...['steps', 'calories_out'],
  ...NUTRIMENTS.filter(({ category, dv }) => category === 'energy' || (dv ?? 0) >= 1000).map(
    ({ id }) => id,
  ),
]);

/** How the amounts of a nutrient or another goal are typed. */
export const numberKindOf = (id: string): NumberKind =>
  IN_THOUSANDS.has(id) ? 'thousands' : 'decimal';

/** How water is typed: a day has thousands of millilitres, but a few litres. */
export const waterNumberKind = (unit: string): NumberKind =>
  unit === 'ml' ? 'thousands' : 'decimal';
