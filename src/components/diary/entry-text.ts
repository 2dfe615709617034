import { portionOf } from '@/domain/amount';
import { positiveOr, roundTo } from '@/domain/arithmetic';
import { QUICK_CALORIES } from '@/domain/entry';
import type { DiaryItem, SplitItem } from '@/domain/records';
import type { Say } from '@/domain/text-key';
import { timeOfDayText } from '@/domain/time-of-day';
import { timeToText } from '@/domain/time-text';

/** `$quantity`: an amount with its unit. */
type Quantity = (amount: number, unit?: string | null) => string;

const quantityOf = (item: SplitItem) => positiveOr(1, item.quantity);

/** An entry of plain energy that nobody has named is stored under an English name. */
export const entryName = ({ name, type }: Pick<DiaryItem, 'name' | 'type'>, say: Say) =>
  type === 'quick_calories' && (!name || name === QUICK_CALORIES)
    ? say('diary.entry.quick_calories')
    : name;

/** All of it: "150g". */
export const amountText = (item: SplitItem, quantity: Quantity) =>
  quantity(roundTo(portionOf(item) * quantityOf(item), 1), item.unit);

/** "(1.5 × 100g)"; the empty text for a single serving. */
export const servingsText = (item: SplitItem, quantity: Quantity) =>
  Math.abs(quantityOf(item) - 1) > 0.001
    ? `(${quantityOf(item)} × ${quantity(portionOf(item), item.unit)})`
    : '';

export const timeText = (item: SplitItem, format: string) =>
  item.addedAt ? timeToText(timeOfDayText(item.addedAt), format) : '';
