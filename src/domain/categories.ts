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
