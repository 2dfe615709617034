import type { Category } from './records';

/** A person's own food categories: a plain name, or one with an emoji before it. */
export const catName = (category: Category) =>
  typeof category === 'string' ? category : (category?.name ?? '');

export const catLabel = (category: Category) =>
  typeof category === 'string' ? '' : (category?.label ?? '');

export const catDisplay = (category: Category) =>
  [catLabel(category), catName(category)].filter(Boolean).join(' ');

/** The categories and a new one; null when it is nameless or there is one of that name. */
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

/** What a food is filed under, as it is stored and sent: `category` is the first of `categories`. */
export interface Filed {
  category?: string | null;
  categories?: string[] | null;
}

/**
 * The categories after a change. Who sends only `category` knows only the first, and changes no other. A
 * change that says nothing of either leaves both out.
 */
export function refiled(change: Filed, before: readonly string[] = []): Filed {
  const { category, categories } = change;
  if (!categories && category === undefined) return {};
  const all = categories ?? [category ?? '', ...before.slice(1)];
  const filed = [...new Set(all.filter(Boolean))];
  return { category: filed[0] ?? null, categories: filed };
}
