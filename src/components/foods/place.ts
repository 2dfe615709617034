import type { Finder, Whereabouts } from '@/components/food-search/finder.svelte';
import { readScroll } from '@/components/ui/scroll';

/*
 * The history remembers what the screen has shown, so going back to it restores that. If the screen
 * is opened in another way, it starts at the top.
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
