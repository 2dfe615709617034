import { positiveOr, roundTo } from '@/domain/arithmetic';
import type { SplitItem } from '@/domain/records';
import { timeOfDayText } from '@/domain/time-of-day';
import { timeToText } from '@/domain/time-text';
import { formatQuantity } from '@/domain/units';

const portionOf = (item: SplitItem) => positiveOr(100, item.portion);
const quantityOf = (item: SplitItem) => positiveOr(1, item.quantity);

export const itemsText = (count: number, more = '') =>
  `${count} ${more}item${count === 1 ? '' : 's'}`;

/** All of it: "150g". */
export const amountText = (item: SplitItem) =>
  formatQuantity(roundTo(portionOf(item) * quantityOf(item), 1), item.unit);

/** "(1.5 × 100g)"; the empty text for a single serving. */
export const servingsText = (item: SplitItem) =>
  Math.abs(quantityOf(item) - 1) > 0.001
    ? `(${quantityOf(item)} × ${formatQuantity(portionOf(item), item.unit)})`
    : '';

export const timeText = (item: SplitItem, format: string) =>
  item.addedAt ? timeToText(timeOfDayText(item.addedAt), format) : '';
