import { noonOf } from './dates';
import type { DateKey } from './records';

/** What of a food, a meal or a recipe says where it stands in its list. */
interface Listed {
  name?: string | null;
  favorite?: boolean | number;
  usage_count?: number;
  last_used_at?: DateKey | null;
}
export type ListOrder = 'alpha' | 'recent' | 'most';

const byName = (a: Listed, b: Listed) => (a.name ?? '').localeCompare(b.name ?? '');
const lastUse = (item: Listed) => item.last_used_at ?? '';
const uses = (item: Listed) => item.usage_count ?? 0;

const orders: Record<ListOrder, (a: Listed, b: Listed) => number> = {
  alpha: byName,
  recent(a, b) {
    const [one, other] = [lastUse(a), lastUse(b)];
    if (one === other) return one ? 0 : byName(a, b);
    return one > other ? -1 : 1;
  },
  most: (a, b) => uses(b) - uses(a) || byName(a, b),
};

export const inOrder = <Item extends Listed>(items: readonly Item[], order: ListOrder): Item[] =>
  items.toSorted(orders[order] ?? byName);

export const favouritesFirst = <Item extends Listed>(items: readonly Item[]): Item[] => [
  ...items.filter(({ favorite }) => favorite),
  ...items.filter(({ favorite }) => !favorite),
];

const DAY = 86_400_000;
const daysBetween = (from: DateKey, to: DateKey) =>
  Math.round((noonOf(to).getTime() - noonOf(from).getTime()) / DAY);

/** What was eaten lately and often, the likeliest to be eaten again first. */
export function likeliest<Item extends Listed>(items: readonly Item[], today: DateKey): Item[] {
  return items
    .flatMap((item) => {
      if (!item.last_used_at) return [];
      const ago = Math.max(0, daysBetween(item.last_used_at.slice(0, 10), today));
      return [{ item, chance: Math.max(1, uses(item)) / (1 + ago) }];
    })
    .sort((a, b) => b.chance - a.chance)
    .map(({ item }) => item);
}
