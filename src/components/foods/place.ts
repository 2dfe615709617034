import type { Finder, Whereabouts } from '@/components/food-search/finder.svelte';
import { readScroll } from '@/components/ui/scroll';

/*
 * The entry of the history remembers what the screen showed. Going back restores it; opening the screen
 * again starts at the top.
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
