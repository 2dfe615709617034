import { createContext, untrack } from 'svelte';
import { fromStore } from 'svelte/store';
import { getSetting, settings } from '@/app/settings';
import { offlineState } from '@/data/offline';
import { catName } from '@/domain/categories';
import { Library } from './library.svelte';
import { arrivalOf, Results } from './results.svelte';
import { SOURCES, type Source } from './sources';
import { FOODS, isOwn, TABS, type Found, type Tab } from './tabs';

/** One row of the list. It is the same object as long as its record is. */
export interface Hit {
  source: Source;
  item: Found;
  /** This key stays the same for a record, even if the list is read again. */
  key: string;
}

/** The results of one source. */
interface Part {
  source: Source;
  items: readonly Found[];
  /** How many results pass the filter, whether they are drawn or not. */
  count: number;
  /** How many results were loaded, including those that the filter hides. */
  loaded: number;
  /** How many results the source has in all. */
  total: number;
}

/** Everything that is needed to show the same list again. */
export interface Whereabouts {
  tab: number;
  text: string;
  /** Missing if the person has chosen none. */
  sources?: readonly string[];
  askedAll: string;
  category: string;
  /** How many rows were drawn. */
  lines: number;
  /** The record whose details were shown beside the list. */
  seen?: { source: string; item: Found };
}

/** The key that means all sources. */
export const ALL_SOURCES_KEY = 'all';
/** The key of the person's own records. */
export const LOCAL_SOURCE_KEY = 'local';

/** Rows are drawn in groups of this size, which fills any number of columns up to six. */
export const ROWS_A_GROUP = 60;
/**
 * With every letter only a screenful of rows is drawn. The rest follows when the person stops
 * typing, and more when they come near the end.
 */
const AT_ONCE = 20;
const DRAWN = 2 * ROWS_A_GROUP;
const RESTED = 150;
const ASKED_AFTER = 400;

/** The person's own records come first, then those of recipe servers, then those of food databases. */
const rank = ({ list, isImport }: Source) => (list ? 0 : isImport ? 1 : 2);

/** The state of a search: the list, the text, the sources, and everything that follows from these. */
export class Finder {
  readonly library = new Library();
  readonly #results: readonly Results[];
  readonly #categories = fromStore(settings.foodCategories);
  readonly #showsCategories = fromStore(settings.foodsShowCategories);
  readonly #connection = fromStore(offlineState);
  readonly #hits: Record<string, WeakMap<Found, Hit>> = {};

  text = $state('');
  #place = $state(0);
  readonly tab = $derived(TABS[this.#place]!);
  /** The sources that the person has chosen on this screen. */
  #choice = $state.raw<readonly string[]>();
  readonly #choosesItself = $derived(!this.#choice && getSetting('foodsDefaultSource') === null);
  /** The last text that was sought in all sources because the person had no such record. */
  #askedAll = '';
  /** Whether the person has no such record yet, or no food at all. */
  readonly #hasNone = $derived.by(() => {
    if (!this.library.hasRead) return false;
    const { items, search } = this.library.own(this.tab);
    const { text } = this;
    if (!text.trim()) return this.tab === FOODS && !items.length;
    if (!search(text, 0).count) this.#askedAll = text;
    // When one of the results becomes the person's own, the others stay in the list.
    return this.#askedAll === text;
  });
  /** Until the person chooses a source, a search that finds nothing of their own asks all of them. */
  readonly #chosen = $derived.by(() => {
    if (this.#choice) return this.#choice;
    const asksAll = this.#choosesItself && this.#hasNone;
    return [asksAll ? ALL_SOURCES_KEY : settings.foodsDefaultSource.get()];
  });
  #category = $state('');

  constructor(readonly sources = SOURCES) {
    this.#results = sources.flatMap((source) => (source.search ? new Results(source) : []));
    $effect(() => {
      void this.text;
      if (this.#limit > AT_ONCE) return;
      const timer = setTimeout(() => (this.#limit = DRAWN), RESTED);
      return () => clearTimeout(timer);
    });
    $effect(() => {
      const { shown } = this;
      untrack(() => shown.forEach(({ load }) => load?.(this.library)));
    });
    $effect(() => {
      const { text } = this;
      const asked = this.#asked;
      const { isMixed } = this;
      if (!text.trim() || this.isOffline) return;
      const timer = setTimeout(
        () => asked.forEach((one) => void one.search(text, isMixed)),
        ASKED_AFTER,
      );
      return () => clearTimeout(timer);
    });
  }

  readonly isOffline = $derived(!this.#connection.current.online);

  readonly #offeredOn = (tab: Tab) =>
    this.sources.filter(
      ({ tabs, isEnabled }) => tabs.includes(tab) && isEnabled(this.library, tab),
    );
  readonly offered = $derived(this.#offeredOn(this.tab));
  /** If none of the chosen sources is offered on this tab, the person's own list is shown. */
  readonly shown = $derived.by(() => {
    if (this.#chosen.includes(ALL_SOURCES_KEY)) return this.offered;
    const chosen = this.offered.filter(({ key }) => this.#chosen.includes(key));
    return chosen.length ? chosen : this.offered.slice(0, 1);
  });
  readonly isMixed = $derived(this.shown.length > 1);
  /** The keys of the chips that are on. */
  readonly chosen = $derived(
    this.isMixed && this.#chosen.includes(ALL_SOURCES_KEY)
      ? [ALL_SOURCES_KEY]
      : this.shown.map(({ key }) => key),
  );
  readonly #asked = $derived.by(() =>
    this.#results.filter(({ source }) => this.shown.includes(source)),
  );

  readonly categories = $derived(
    this.#showsCategories.current &&
      this.tab === FOODS &&
      this.chosen[0] === LOCAL_SOURCE_KEY &&
      !this.isMixed
      ? this.#categories.current
      : [],
  );
  /** Whether any tab has filters. Their column must not appear and disappear when the tab changes. */
  readonly hasFilters = $derived(
    this.#categories.current.length > 0 || TABS.some((tab) => this.#offeredOn(tab).length > 1),
  );
  /** A category only filters while its chip is shown. Otherwise nobody could switch it off. */
  readonly category = $derived(
    this.categories.some((one) => catName(one) === this.#category) ? this.#category : '',
  );

  /** This changes with the tab and its sources. What was ticked or selected belongs to one such list. */
  readonly listed = $derived(`${this.#place} ${this.shown.map(({ key }) => key).join(' ')}`);
  /** The hit whose details are shown beside the list, if there is room. In another list there is none. */
  seen = $derived.by<Hit | null>(() => {
    void [this.listed, this.category];
    return null;
  });
  /** This changes whenever another list is shown, which is then read from its beginning. */
  readonly sought = $derived(`${this.listed} ${this.category} ${this.text}`);
  /** How many rows are drawn. */
  #limit = $derived.by(() => {
    void this.sought;
    return AT_ONCE;
  });
  readonly parts = $derived(
    this.shown
      .toSorted((one, other) => rank(one) - rank(other))
      .map((source) => this.#partOf(source)),
  );
  /**
   * Results that come later are added at the end, because a finger may be on its way to those that
   * are shown already.
   */
  readonly hits = $derived(
    this.parts
      .flatMap(({ source, items }) => items.map((item) => this.#hitOf(source, item)))
      .sort((one, other) => arrivalOf(one.item) - arrivalOf(other.item))
      .slice(0, this.#limit),
  );

  readonly count = $derived(this.parts.reduce((sum, { count }) => sum + count, 0));
  readonly #hidden = $derived(this.count - this.hits.length);
  readonly loaded = $derived(this.parts.reduce((sum, { loaded }) => sum + loaded, 0));
  readonly hasMore = $derived(
    this.#hidden > 0 || this.#asked.some(({ hasMore, failure }) => hasMore && !failure),
  );
  /** The sources that have failed to answer this search. */
  readonly failed = $derived(
    this.isOffline
      ? []
      : this.#asked.filter(({ failure, text }) => failure && text === this.text && text.trim()),
  );
  /** Whether an outside source hasn't answered yet. */
  readonly isSearching = $derived(
    !this.isOffline &&
      !!this.text.trim() &&
      this.#asked.some(({ text, isLoading }) => text !== this.text || isLoading),
  );
  /** Whether the first page of every source is shown, so that only further ones are loading. */
  readonly isPaging = $derived(
    this.#asked.every(({ loaded, isLoading }) => loaded > 0 || !isLoading),
  );
  /** Whether only the person's own records are shown, and other sources could be searched, too. */
  readonly canAskMore = $derived(
    !this.isOffline && !this.#asked.length && this.offered.some(({ search }) => search),
  );

  /** Whether no database is switched on in which foods could be found. */
  readonly lacksSource = $derived(this.tab === FOODS && !this.offered.some(({ search }) => search));

  /** Returns everything that was found, whether it is drawn or not. */
  readonly everything = () => this.shown.flatMap((source) => this.#partOf(source, Infinity).items);

  readonly resultsOf = (source: Source) => this.#results.find((one) => one.source === source);

  #partOf(source: Source, limit = this.#limit): Part {
    const { text, category, tab } = this;
    if (!source.list) {
      const { text: asked, items, loaded, total } = this.resultsOf(source)!;
      if (asked !== text) return { source, items: [], count: 0, loaded: 0, total: 0 };
      return { source, items, count: items.length, loaded, total };
    }
    const { items, search } = source.list(this.library, tab);
    const isWanted = (item: Found) => !category || !!item.categories?.includes(category);
    if (text.trim() || category) {
      const found = search(text, limit, isWanted);
      return { source, ...found, loaded: found.count, total: found.count };
    }
    const count = this.isMixed ? 0 : items.length;
    const some = items.slice(0, Math.min(count, limit));
    return { source, items: some, count, loaded: count, total: count };
  }

  /** Returns the hit for a record that was found without a search. */
  readonly hitOf = (source: string, item: Found): Hit =>
    this.#hitOf(
      this.sources.find(({ key }) => key === source)!,
      item,
    );

  #hitOf(source: Source, item: Found): Hit {
    const known = (this.#hits[source.key] ??= new WeakMap());
    const id = item.id ?? source.keyOf?.(item);
    const hit = known.get(item) ?? { source, item, key: `${isOwn(item) ? '' : source.key} ${id}` };
    known.set(item, hit);
    return hit;
  }

  /** What the foods screen stores to show the same list when the person comes back. */
  get whereabouts(): Whereabouts {
    const { text, category } = this;
    const seen = this.seen && { source: this.seen.source.key, item: this.seen.item };
    return {
      tab: this.#place,
      text,
      sources: this.#choice,
      askedAll: this.#askedAll,
      category,
      lines: this.#limit,
      ...(seen && { seen }),
    };
  }
  resume({ tab, text, sources, askedAll, category, lines, seen }: Whereabouts) {
    this.#place = tab;
    this.text = text;
    this.#choice = sources;
    this.#askedAll = askedAll;
    this.#category = category;
    this.#limit = lines;
    this.seen = seen ? this.hitOf(seen.source, seen.item) : null;
  }

  open(tab: Tab) {
    this.#place = TABS.indexOf(tab);
    this.#category = '';
    // With several sources nothing is shown until something is typed. Meals are few, so the
    // person's own list is shown instead.
    if (!this.#choosesItself && this.isMixed && this.tab !== FOODS)
      this.#choice = [LOCAL_SOURCE_KEY];
    void this.library.readSharing();
  }
  choose(key: string) {
    this.#choice = [key];
  }
  /** Shows the results of a source, or hides them again. */
  toggle(key: string) {
    const others = this.chosen.filter((one) => one !== key && one !== ALL_SOURCES_KEY);
    const chosen = this.chosen.includes(key) ? others : [...others, key];
    if (key !== ALL_SOURCES_KEY && chosen.length) this.#choice = chosen;
  }
  filter(category: string) {
    this.#category = category === this.#category ? '' : category;
  }

  /** Called when the end of the list comes near. */
  more() {
    if (this.#hidden > 0) this.#limit += DRAWN;
    else if (!this.isOffline) this.#asked.forEach((one) => void one.more());
  }
}

export const [getFinder, setFinder] = createContext<Finder>();
