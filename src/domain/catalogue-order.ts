/*
 * Sorts foods, meals or recipes by name, last use or number of uses, and can then move favourites
 * to the front. Both steps return new arrays and leave the given one as it is.
 */
import type { DateKey } from './records';

/** The fields of a food, meal or recipe that decide its place in a list. */
interface Listed {
  name?: string | null;
  favorite?: boolean | number;
  usage_count?: number;
  last_used_at?: DateKey | null;
}
export type ListOrder = 'alpha' | 'recent' | 'most';

const byName = (a: Listed, b: Listed) => (a.name ?? '').localeCompare(b.name ?? '');
/**
 * An empty string is less than a date, so unused items come last.
 */
const lastUse = (item: Listed) => item.last_used_at ?? '';
const uses = (item: Listed) => item.usage_count ?? 0;

const orders: Record<ListOrder, (a: Listed, b: Listed) => number> = {
  alpha: byName,
  recent(a, b) {
    const [one, other] = [lastUse(a), lastUse(b)];
    // Items last used on the same day keep their given order, because the sort is stable. Those
    // never used go by name.
    if (one === other) return one ? 0 : byName(a, b);
    return one > other ? -1 : 1;
  },
  most: (a, b) => uses(b) - uses(a) || byName(a, b),
};

/**
 * An unknown order, such as an outdated setting, falls back to the name.
 */
export const inOrder = <Item extends Listed>(items: readonly Item[], order: ListOrder): Item[] =>
  items.toSorted(orders[order] ?? byName);

export const favouritesFirst = <Item extends Listed>(items: readonly Item[]): Item[] => [
  ...items.filter(({ favorite }) => favorite),
  ...items.filter(({ favorite }) => !favorite),
];
