import type { Library, CatalogueList } from './library.svelte';
import { ONLINE_SOURCES } from './online-sources';
import type { Quality } from './quality.svelte';
import { TABS, type Found, type Tab } from './tabs';

/** One page of an outside source's results. */
export interface ResultPage {
  items: readonly Found[];
  totalHits: number;
  hasMore: boolean;
}

/** A small sign next to a result: a letter, a flag, or a dot if it has no text. */
export interface ResultMark {
  text?: string;
  colour?: string;
  title: string;
  /** The text for screen readers. */
  label: string;
}

interface Place {
  key: string;
  tabs: readonly Tab[];
  /** The key of a text, or a name that is the same in every language. */
  label: string;
  /** A shorter label, for rows among those of other sources. */
  badge: string;
  colour: string;
  isEnabled: (library: Library, tab: Tab) => boolean;
  /** Identifies a record that has no id yet. */
  keyOf?: (item: Found) => string | number | null | undefined;
  /** Shown when a record has no picture. */
  icon?: string;
  /** Returns the texts below a result's name. */
  facts?: (item: Found) => readonly string[];
  marks?: (item: Found) => readonly ResultMark[];
  /** The grades by which results can be hidden. */
  quality?: Quality;
  /**
   * Loads what search results lack, before anything is done with one of them. Its error is in the
   * person's language.
   */
  complete?: (item: Found) => Promise<Found>;
  /** Whether a result can be logged as it is. If not, its values have to be typed first. */
  hasValues?: (item: Found) => boolean;
  /**
   * Whether results are always opened in the editor first, because recipes of other apps have to be
   * checked.
   */
  isImport?: boolean;
}
/** A source whose records are on this device. It is searched with every letter. */
interface LocalSource extends Place {
  list: (library: Library, tab: Tab) => CatalogueList;
  /** Loads the records when they are needed for the first time. */
  load?: (library: Library) => unknown;
  search?: undefined;
}
/** A source on another server. It is asked when the person stops typing. */
export interface OnlineSource extends Place {
  list?: undefined;
  load?: undefined;
  /** Its error says what went wrong, in the person's language. */
  search: (text: string, page: number, size: number) => Promise<ResultPage>;
  /** The size of a page if no other source is searched. With `last` there are no further pages then. */
  alone?: { size: number; last?: true };
  keyOf: NonNullable<Place['keyOf']>;
  /** Whether it answers without a key. */
  isOpen?: true;
}
/**
 * A place where foods are found. Searching, paging, the chips, the rows and their filters all read
 * `SOURCES`, so a new source is one more row there.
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
