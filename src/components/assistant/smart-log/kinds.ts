import { get } from 'svelte/store';
import type { FoodAmount } from '@/components/food-search/food-amount.svelte';
import { entryOf, makeOwn, partsOf } from '@/components/food-search/make';
import { FOODS, type Found } from '@/components/food-search/tabs';
import { mealCalled, mealNames, pint, waterContainers } from '@/assistant/words';
import { positiveOr, roundTo } from '@/domain/arithmetic';
import { mealItems } from '@/domain/day';
import type { Loggable } from '@/domain/entry';
import { Nutrition } from '@/domain/nutrition';
import { initialQuantity } from '@/domain/smart-log/amount';
import type { ParsedItem, SaidKind } from '@/domain/smart-log/answer';
import { mealsSaid } from '@/domain/smart-log/matches';
import { waterSaid } from '@/domain/smart-log/water';
import { locale, translate, type Lookup } from '@/i18n';
import { quantity } from '@/i18n/quantity';
import { findFood } from './find-food';
import type { Shelves } from './shelves';

export interface Badge {
  /** The key of a text, or a name that is the same in every language. */
  text: string;
  colour: string;
}

/** How a kind of item is found, shown and logged. */
interface KindRow {
  /** Returns the candidates, the best match first. */
  find(item: ParsedItem, shelves: Shelves): Promise<readonly Found[]>;
  /** Says where the match comes from. */
  badge(food: Found | undefined): Badge | undefined;
  /** Returns the line below the name. */
  line(chosen: FoodAmount, energyText: (kcal: number) => string, $t: Lookup): string;
  /** Returns the foods of a whole meal. */
  parts?(food: Found): readonly Found[];
  /** Whether items of this kind are logged to a meal. */
  hasMeal: boolean;
  canSwap: boolean;
  /**
   * Returns the amount that was said, in the food's unit, or null if it can't be converted. Kinds
   * without this function are logged whole.
   */
  amount?(food: Found, item: ParsedItem): number | null;
  /** Returns the new entries, and the water in millilitres. */
  log(chosen: FoodAmount): Promise<{ foods?: readonly Loggable[]; water?: number }>;
}

const badge = (text: string, colour: string) => () => ({ text, colour });

const weighed = {
  hasMeal: true,
  canSwap: true,
  amount: initialQuantity,
  line: ({ preview, entry }, energyText) =>
    `${energyText(preview.calories ?? 0)} · ${get(quantity)(entry.portion, entry.unit)}`,
  async log(chosen) {
    const record = await makeOwn({ tab: FOODS, isMixed: false }, chosen.food);
    return { foods: [entryOf(chosen, record)] };
  },
} satisfies Partial<KindRow>;

const whole = {
  hasMeal: true,
  canSwap: false,
  parts: partsOf,
  line({ food }, energyText, $t) {
    const parts = partsOf(food);
    const { calories } = Nutrition.sum(parts.map(Nutrition.calculate));
    const count = parts.length;
    return calories
      ? $t('smart_log.expands_with_energy', { count, energy: energyText(calories) })
      : $t('smart_log.expands', { count });
  },
  log: async ({ food }) => ({
    foods: partsOf(food).map((part) => ({ ...part, quantity: positiveOr(1, part.quantity) })),
  }),
} satisfies Partial<KindRow>;

export const KINDS: Record<SaidKind, KindRow> = {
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
    find: async ({ name }, shelves) => mealsSaid(await shelves.meals(), name, get(locale)),
    badge: badge('kivo.quick_card.meal', 'var(--protein)'),
  },
  recipe: {
    ...weighed,
    find: async ({ name }, shelves) => mealsSaid(await shelves.recipes(), name, get(locale)),
    badge: badge('smart_log.badge_recipe', 'var(--fat)'),
  },
  yesterday: {
    ...whole,
    async find({ name }, shelves) {
      const slot = mealCalled(name);
      if (slot === null) return [];
      const items = mealItems(await shelves.yesterday(), slot) as Found['items'];
      if (!items?.length) return [];
      const meal = mealNames()[slot] ?? '';
      return [{ name: translate('smart_log.yesterdays', { meal }), items, nutrition: {} }];
    },
    badge: badge('smart_log.badge_yesterday', 'var(--text-3)'),
  },
  water: {
    hasMeal: false,
    canSwap: false,
    async find(item) {
      const { name, ml } = waterSaid(item, waterContainers(), pint());
      return [{ name, portion: ml, unit: 'ml', nutrition: {} }];
    },
    badge: badge('smart_log.badge_water', 'var(--accent-2)'),
    amount: ({ portion }) => portion ?? null,
    line: ({ entry }, _, $t) => $t('smart_log.to_water', { ml: roundTo(entry.portion, 0) }),
    log: async ({ entry }) => ({ water: entry.portion }),
  },
};
