import { isDateKey } from '../dates';
import type { DateKey } from '../records';

/** "1,370" can be more than a thousand, or a little more than one. */
const EITHER = /^-?[1-9]\d{0,2}[.,]\d{3}$/;

/**
 * How a file writes numbers: "1.370,5" or "1,370.5". Some line of it tells; where none does, `usesComma`
 * decides.
 */
export function numberReader(
  cells: Iterable<string>,
  usesComma: boolean,
): (text: string) => number | undefined {
  for (const cell of cells) {
    const text = cell.trim();
    const sign = /^-?[\d.,]*([.,])\d+$/.exec(text)?.[1];
    if (!sign || EITHER.test(text)) continue;
    // A sign that stands twice in one number separates thousands.
    const partsThousands = text.indexOf(sign) !== text.lastIndexOf(sign);
    usesComma = (sign === ',') !== partsThousands;
    break;
  }
  const [thousands, point] = usesComma ? [/\./g, ','] : [/,/g, '.'];
  return (text) => {
    const plain = text.trim().replace(thousands, '').replace(point, '.');
    return /^-?(\d+\.?\d*|\.\d+)$/.test(plain) ? Number(plain) : undefined;
  };
}

/**
 * How a file writes days: 2026-03-05, 05.03.2026 or 3/5/2026. What comes first, day or month, some line
 * of it tells; where none does, `monthFirst` decides.
 */
export function dateReader(
  cells: Iterable<string>,
  monthFirst: boolean,
): (text: string) => DateKey | undefined {
  const parts = (text: string) => /^(\d{1,2})([./-])(\d{1,2})\2(\d{4}|\d{2})\b/.exec(text.trim());
  let startsWithMonth = monthFirst;
  for (const cell of cells) {
    const [, first, sign, second] = parts(cell) ?? [];
    // Dates with full stops begin with the day in all countries.
    if (Number(first) > 12 || sign === '.') startsWithMonth = false;
    else if (Number(second) > 12) startsWithMonth = true;
    else continue;
    break;
  }
  return (text) => {
    const found = parts(text);
    const iso = /^(\d{4})[-/.](\d{1,2})[-/.](\d{1,2})/.exec(text.trim());
    if (!found && !iso) return undefined;
    const [year, month, day] = iso
      ? iso.slice(1)
      : startsWithMonth
        ? [found![4], found![1], found![3]]
        : [found![4], found![3], found![1]];
    const key = `${year!.padStart(4, '20')}-${month!.padStart(2, '0')}-${day!.padStart(2, '0')}`;
    return isDateKey(key) ? key : undefined;
  };
}
