import { LOCAL_SOURCE_KEY } from '@/components/food-search/finder.svelte';
import { SOURCES, type Source } from '@/components/food-search/sources';
import { FOODS } from '@/components/food-search/tabs';

const FOR_FOODS = ['off', 'usda', 'mealie', 'shared'];

/**
 * The sources of ingredients. Foods can come from outside, but meals and recipes only from the
 * person's own lists.
 */
export const INGREDIENT_SOURCES: readonly Source[] = SOURCES.flatMap((source) => {
  if (source.key === LOCAL_SOURCE_KEY) return source;
  return FOR_FOODS.includes(source.key) ? { ...source, tabs: [FOODS] } : [];
});
