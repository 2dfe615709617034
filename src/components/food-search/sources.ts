import type { Library, List } from './library.svelte';
import { ONLINE_SOURCES } from './online-sources';
import type { Quality } from './quality.svelte';
import { TABS, type Found, type Tab } from './tabs';

/** One page of what a source elsewhere answers to a search. */
export interface Page {
  items: readonly Found[];
  totalHits: number;
  hasMore: boolean;
}

/** A small sign at a result: a letter or a flag, or a dot when it has no text. */
export interface Mark {
  text?: string;
  colour?: string;
  title: string;
  /** For screen readers. */
  label: string;
}

interface Place {
  key: string;
  tabs: readonly Tab[];
  /** The key of a text, or a name that is the same in every language. */
  label: string;
  /** The same, shorter, for a row among those of other sources. */
  badge: string;
  colour: string;
  isEnabled: (library: Library, tab: Tab) => boolean;
  /** Identifies a record that has no id yet. */
  keyOf?: (item: Found) => string | number | null | undefined;
  /** Shown when a record has no picture. */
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
  /** Results open in the editor first, whatever they are wanted for: recipes of other apps need a look. */
  isImport?: boolean;
}
/** A source whose records are on this device, searched at every letter. */
interface LocalSource extends Place {
  list: (library: Library, tab: Tab) => List;
  /** Fetches them when they are first wanted. */
  load?: (library: Library) => unknown;
  search?: undefined;
}
/** A source on a server elsewhere, asked once the person stops typing. */
export interface OnlineSource extends Place {
  list?: undefined;
  load?: undefined;
  /** Its error tells the person what went wrong. */
  search: (text: string, page: number, size: number) => Promise<Page>;
  /** The size of a page when this is the only source searched. With `last` there is only one page then. */
  alone?: { size: number; last?: true };
  keyOf: NonNullable<Place['keyOf']>;
}
/**
 * Where foods are found. Searching, paging, the chips, the rows and their filters read this table, so
 * another source is one more row.
 */
export type Source = LocalSource | OnlineSource;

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
  ...ONLINE_SOURCES,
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
