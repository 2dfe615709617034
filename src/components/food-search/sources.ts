import type { Library, List } from './library.svelte';
import { OUTSIDE } from './outside';
import type { Quality } from './quality.svelte';
import { TABS, type Found, type Tab } from './tabs';

/** One page of what a source elsewhere answers to a search. */
export interface Page {
  items: readonly Found[];
  totalHits: number;
  hasMore: boolean;
}

/** Says something of a result in a sign: a letter, a flag, or without a text a dot. */
export interface Mark {
  text?: string;
  colour?: string;
  title: string;
  /** For those who can't see it. */
  label: string;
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
  /** Tells its records apart while they have no id. */
  keyOf?: (item: Found) => string | number | null | undefined;
  /** Stands for a picture that isn't there. */
  icon?: string;
  /** What a result says below its name. */
  facts?: (item: Found) => readonly string[];
  marks?: (item: Found) => readonly Mark[];
  /** The grades by which its results can be left out. */
  quality?: Quality;
  /** Fetches what a search leaves out, before anything is done with a result. Fails with words for the person. */
  complete?: (item: Found) => Promise<Found>;
  /** Whether a result can be eaten as it stands; else its values have to be typed in first. */
  hasValues?: (item: Found) => boolean;
  /** What somebody keeps in another app is looked over in the editor, whatever it is wanted for. */
  isImport?: boolean;
}
/** Its records are here, and searched at every letter. */
interface Here extends Place {
  list: (library: Library, tab: Tab) => List;
  /** Fetches them when they are first wanted. */
  load?: (library: Library) => unknown;
  search?: undefined;
}
/** It is asked once the person stops typing. */
export interface Elsewhere extends Place {
  list?: undefined;
  load?: undefined;
  /** Fails with words for the person, too. */
  search: (text: string, page: number, size: number) => Promise<Page>;
  /** How many it is asked for when no other source is; those with a `last` page have no other then. */
  alone?: { size: number; last?: true };
  keyOf: NonNullable<Place['keyOf']>;
}
/**
 * Where foods are found. Searching, paging, the chips, the rows and their filters read this table, so
 * another source is one more row.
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
  ...OUTSIDE,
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
