import type { Category } from './records';

/**
 * Returns the name of one of the person's food categories. A category is a name, or a name with an
 * emoji.
 */
export const catName = (category: Category) =>
  typeof category === 'string' ? category : (category?.name ?? '');

export const catLabel = (category: Category) =>
  typeof category === 'string' ? '' : (category?.label ?? '');

export const catDisplay = (category: Category) =>
  [catLabel(category), catName(category)].filter(Boolean).join(' ');

/** Adds a category. Returns null if it has no name, or if there is one with that name. */
export function addCategory(
  categories: readonly Category[],
  typed: string,
  emoji: string,
): Category[] | null {
  const name = typed.trim();
  const label = emoji.trim();
  if (!name || categories.some((one) => catName(one) === name)) return null;
  return [...categories, label ? { name, label } : name];
}

/** The categories of a food as they are stored and sent. `category` is the first of `categories`. */
export interface StoredCategories {
  category?: string | null;
  categories?: string[] | null;
}

/**
 * Returns the categories after a change. A change with only `category` comes from a program that
 * knows only the first one, so the others stay. A change without either returns neither.
 */
export function categoriesAfter(
  change: StoredCategories,
  before: readonly string[] = [],
): StoredCategories {
  const { category, categories } = change;
  if (!categories && category === undefined) return {};
  const all = categories ?? [category ?? '', ...before.slice(1)];
  const filed = [...new Set(all.filter(Boolean))];
  return { category: filed[0] ?? null, categories: filed };
}
