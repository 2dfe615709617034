import type { Library, List } from './library.svelte';
import { TABS, type Found, type Tab } from './tabs';

/** One page of what a source elsewhere answers to a search. */
export interface Page {
  items: readonly Found[];
  totalHits: number;
  hasMore: boolean;
}

interface Place {
  key: string;
  tabs: readonly Tab[];
  /** The key of a text, or a name that is the same in every language. */
  label: string;
  /** The same on a row among those of other sources. */
  badge: string;
  colour: string;
  isEnabled: (library: Library, tab: Tab) => boolean;
}
/** Its records are here, and searched at every letter. */
interface Here extends Place {
  list: (library: Library, tab: Tab) => List;
  /** Fetches them when they are first wanted. */
  load?: (library: Library) => unknown;
  search?: undefined;
  keyOf?: undefined;
}
/** It is asked once the person stops typing. */
export interface Elsewhere extends Place {
  list?: undefined;
  load?: undefined;
  search: (text: string, page: number, size: number) => Promise<Page>;
  /** Tells its records apart. */
  keyOf: (item: Found) => string | number | null | undefined;
}
/**
 * Where foods are found. Searching, paging, the chips and the badges read this table, so another
 * source is one more row.
 */
export type Source = Here | Elsewhere;

export const SOURCES: readonly Source[] = [
  {
    key: 'local',
    tabs: TABS,
    label: 'foods.sources.local',
    badge: 'foods.sources.local',
    colour: 'var(--accent)',
    isEnabled: () => true,
    list: (library, tab) => library.own(tab),
  },
  {
    key: 'shared',
    tabs: TABS,
    label: 'foods.sources.from_others',
    badge: 'foods.sources.shared',
    colour: 'var(--protein)',
    isEnabled: (library, tab) => library.countShared(tab) > 0,
    list: (library, tab) => library.shared(tab),
    load: (library) => library.loadShared(),
  },
];
