import { LOCAL } from '@/components/ui/catalogue/finder.svelte';
import { SOURCES, type Source } from '@/components/ui/catalogue/sources';
import { FOODS } from '@/components/ui/catalogue/tabs';

const FOR_FOODS = ['off', 'usda', 'mealie', 'shared'];

/** Where ingredients are found: foods from wherever they are, meals and recipes in one's own lists. */
export const INGREDIENT_SOURCES: readonly Source[] = SOURCES.flatMap((source) => {
  if (source.key === LOCAL) return source;
  return FOR_FOODS.includes(source.key) ? { ...source, tabs: [FOODS] } : [];
});
