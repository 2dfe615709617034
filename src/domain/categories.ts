import type { Category } from './records';

/** A person's own food categories: a plain name, or one with an emoji before it. */
export const catName = (category: Category) =>
  typeof category === 'string' ? category : (category?.name ?? '');

export const catLabel = (category: Category) =>
  typeof category === 'string' ? '' : (category?.label ?? '');

export const catDisplay = (category: Category) =>
  [catLabel(category), catName(category)].filter(Boolean).join(' ');
