import type { Finder, Whereabouts } from '@/components/food-search/finder.svelte';
import { readScroll } from '@/components/ui/scroll';

/*
 * The history keeps what was shown with the address: who comes back finds it again, and whoever opens
 * the screen anew begins at the top.
 */

interface Place extends Whereabouts {
  scrolled: number;
}
interface Entry {
  foods?: Place;
}

export function keepPlace({ whereabouts }: Finder) {
  const foods: Place = { ...whereabouts, scrolled: readScroll() };
  history.replaceState({ ...history.state, foods }, '');
}

export function takePlace(): Place | undefined {
  const { foods, ...rest }: Entry = history.state ?? {};
  if (foods) history.replaceState(rest, '');
  return foods;
}
