import { portionOf } from '@/domain/amount';
import { positiveOr } from '@/domain/arithmetic';
import { QUICK_CALORIES } from '@/domain/entry';
import type { DiaryItem, SplitItem } from '@/domain/records';
import type { Say } from '@/domain/text-key';
import { timeOfDayText } from '@/domain/time-of-day';
import { timeToText } from '@/domain/time-text';
import { numberText } from '@/i18n/digits';

/** The function `$quantity`, which returns an amount with its unit. */
type Quantity = (amount: number, unit?: string | null) => string;

const quantityOf = (item: SplitItem) => positiveOr(1, item.quantity);

/**
 * Returns the name of an entry. If an entry of energy has no name of its own, it is stored under an
 * English one.
 */
export const entryName = ({ name, type }: Pick<DiaryItem, 'name' | 'type'>, say: Say) =>
  type === 'quick_calories' && (!name || name === QUICK_CALORIES)
    ? say('diary.entry.quick_calories')
    : name;

/** Returns the whole amount, such as "150g". */
export const amountText = (item: SplitItem, quantity: Quantity) =>
  quantity(portionOf(item) * quantityOf(item), item.unit);

/** Returns a text such as "(1.5 × 100g)", or the empty text for a single serving. */
export const servingsText = (item: SplitItem, quantity: Quantity) =>
  Math.abs(quantityOf(item) - 1) > 0.001
    ? `(${numberText(quantityOf(item), 2)} × ${quantity(portionOf(item), item.unit)})`
    : '';

export const timeText = (item: SplitItem, format: string) =>
  item.addedAt ? timeToText(timeOfDayText(item.addedAt), format) : '';
