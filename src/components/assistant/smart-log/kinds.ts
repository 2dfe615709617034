import { settings } from '@/app/settings';
import type { FoodAmount } from '@/components/food-search/food-amount.svelte';
import { entryOf, make, partsOf } from '@/components/food-search/make';
import { FOODS, type Found } from '@/components/food-search/tabs';
import { mealNames } from '@/assistant/today';
import { positiveOr, roundTo } from '@/domain/arithmetic';
import { mealItems } from '@/domain/day';
import type { Loggable } from '@/domain/entry';
import { Nutrition } from '@/domain/nutrition';
import { initialQuantity } from '@/domain/smart-log/amount';
import type { Kind, ParsedItem } from '@/domain/smart-log/answer';
import { mealsSaid } from '@/domain/smart-log/matches';
import { resolveMealSlot } from '@/domain/smart-log/meal-word';
import { waterSaid } from '@/domain/smart-log/water';
import { formatQuantity } from '@/domain/units';
import { findFood } from './find-food';
import type { Shelves } from './shelves';

export interface Badge {
  /** The key of a text, or a name that is the same in every language. */
  text: string;
  colour: string;
}

/** What can be said of a kind of thing. A new kind is one more row. */
interface KindRow {
  /** What may be meant, the best first. */
  find(item: ParsedItem, shelves: Shelves): Promise<readonly Found[]>;
  /** Where it was found. */
  badge(food: Found | undefined): Badge | undefined;
  /** Below its name. */
  line(chosen: FoodAmount, energyText: (kcal: number) => string): string;
  /** What a whole meal is made of. */
  parts?(food: Found): readonly Found[];
  /** Belongs to a meal. */
  hasMeal: boolean;
  canSwap: boolean;
  /** So much was said, in the unit of the food; null when that can't be told. Without it all is logged. */
  amount?(food: Found, item: ParsedItem): number | null;
  /** What it becomes in the diary: entries, and millilitres of water. */
  log(chosen: FoodAmount): Promise<{ foods?: readonly Loggable[]; water?: number }>;
}

const badge = (text: string, colour: string) => () => ({ text, colour });

const weighed = {
  hasMeal: true,
  canSwap: true,
  amount: initialQuantity,
  line: ({ preview, entry }, energyText) =>
    `${energyText(preview.calories ?? 0)} · ${formatQuantity(entry.portion, entry.unit)}`,
  async log(chosen) {
    const record = await make({ tab: FOODS, isMixed: false }, chosen.food);
    return { foods: [entryOf(chosen, record)] };
  },
} satisfies Partial<KindRow>;

const whole = {
  hasMeal: true,
  canSwap: false,
  parts: partsOf,
  line({ food }, energyText) {
    const parts = partsOf(food);
    const { calories } = Nutrition.sum(parts.map(Nutrition.calculate));
    const energy = calories ? ` · ~${energyText(calories)} total` : '';
    return `Expands to ${parts.length} ${parts.length === 1 ? 'item' : 'items'}${energy}`;
  },
  log: async ({ food }) => ({
    foods: partsOf(food).map((part) => ({ ...part, quantity: positiveOr(1, part.quantity) })),
  }),
} satisfies Partial<KindRow>;

export const KINDS: Record<Kind, KindRow> = {
  food: {
    ...weighed,
    find: findFood,
    badge(food) {
      if (!food) return undefined;
      const isOwn = food.id !== undefined;
      return isOwn
        ? { text: 'smart_log.badge_local', colour: 'var(--accent)' }
        : { text: 'OFF', colour: 'var(--carbs)' };
    },
  },
  meal: {
    ...whole,
    find: async ({ name }, shelves) => mealsSaid(await shelves.meals(), name),
    badge: badge('Meal', 'var(--protein)'),
  },
  recipe: {
    ...weighed,
    find: async ({ name }, shelves) => mealsSaid(await shelves.recipes(), name),
    badge: badge('smart_log.badge_recipe', 'var(--fat)'),
  },
  yesterday: {
    ...whole,
    async find({ name }, shelves) {
      const slot = resolveMealSlot(name, mealNames());
      if (slot === null) return [];
      const items = mealItems(await shelves.yesterday(), slot) as Found['items'];
      return items?.length
        ? [{ name: `Yesterday's ${mealNames()[slot]}`, items, nutrition: {} }]
        : [];
    },
    badge: badge('smart_log.badge_yesterday', 'var(--text-3)'),
  },
  water: {
    hasMeal: false,
    canSwap: false,
    async find(item) {
      const { name, ml } = waterSaid(item, settings.waterContainers.get() ?? []);
      return [{ name, portion: ml, unit: 'ml', nutrition: {} }];
    },
    badge: badge('smart_log.badge_water', 'var(--accent-2)'),
    amount: ({ portion }) => portion ?? null,
    line: ({ entry }) => `${roundTo(entry.portion, 0)} ml — adds to water log`,
    log: async ({ entry }) => ({ water: entry.portion }),
  },
};
