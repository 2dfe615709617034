import { createContext, untrack } from 'svelte';
import { fromStore } from 'svelte/store';
import { getSetting, settings } from '@/app/settings';
import { offlineState } from '@/data/offline';
import { catName } from '@/domain/categories';
import { Library } from './library.svelte';
import { arrivalOf, Results } from './results.svelte';
import { SOURCES, type Source } from './sources';
import { FOODS, isOwn, TABS, type Found, type Tab } from './tabs';

/** One row of the list. It stays the same object while its record does. */
export interface Hit {
  source: Source;
  item: Found;
  /** The same for the same record, also after the list was read again. */
  key: string;
}

/** What one source adds to the list. */
interface Part {
  source: Source;
  items: readonly Found[];
  /** How many results pass the filter, drawn or not. */
  count: number;
  /** The same including results that the filter hides. */
  loaded: number;
  /** How many results the source has in all. */
  total: number;
}

/** What is needed to show the same list again. */
export interface Whereabouts {
  tab: number;
  text: string;
  sources: readonly string[];
  category: string;
  /** How many lines were drawn. */
  lines: number;
  /** The record whose details were beside the list. */
  seen?: { source: string; item: Found };
}

/** The key that stands for every source. */
export const ALL = 'all';
/** The key of the person's own records. */
export const LOCAL = 'local';

/** Rows are drawn in parts of so many: it fills any number of columns up to six. */
export const PART = 60;
/** A screenful shows at every letter, the rest when the typing stops, and more as its end comes near. */
const AT_ONCE = 20;
const DRAWN = 2 * PART;
const RESTED = 150;
const ASKED_AFTER = 400;

/** Own records come before those of recipe servers, and those before food databases. */
const rank = ({ list, isImport }: Source) => (list ? 0 : isImport ? 1 : 2);

/** What a search shows: which list, what is typed, which sources, and all that follows from it. */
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
  /** What the person has chosen here, if anything. */
  #choice = $state.raw<readonly string[]>();
  /** Among their own foods newcomers would find nothing. */
  readonly #isNew = $derived(
    this.tab === FOODS &&
      getSetting('foodsDefaultSource') === null &&
      this.library.hasRead &&
      !this.library.own(FOODS).items.length,
  );
  readonly #chosen = $derived(
    this.#choice ?? [this.#isNew ? ALL : settings.foodsDefaultSource.get()],
  );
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
  /** A choice that isn't offered here leaves the person's own list. */
  readonly shown = $derived.by(() => {
    if (this.#chosen.includes(ALL)) return this.offered;
    const chosen = this.offered.filter(({ key }) => this.#chosen.includes(key));
    return chosen.length ? chosen : this.offered.slice(0, 1);
  });
  readonly isMixed = $derived(this.shown.length > 1);
  /** The keys of the chips that are on. */
  readonly chosen = $derived(
    this.isMixed && this.#chosen.includes(ALL) ? [ALL] : this.shown.map(({ key }) => key),
  );
  readonly #asked = $derived.by(() =>
    this.#results.filter(({ source }) => this.shown.includes(source)),
  );

  readonly categories = $derived(
    this.#showsCategories.current && this.tab === FOODS && this.chosen[0] === LOCAL && !this.isMixed
      ? this.#categories.current
      : [],
  );
  /** Whether any tab has filters: the column for them must not come and go from tab to tab. */
  readonly hasFilters = $derived(
    this.#categories.current.length > 0 || TABS.some((tab) => this.#offeredOn(tab).length > 1),
  );
  /** A category filters only while its chip is shown: otherwise nobody could switch it off. */
  readonly category = $derived(
    this.categories.some((one) => catName(one) === this.#category) ? this.#category : '',
  );

  /** Changes with the tab and its sources: what was picked or selected belongs to them. */
  readonly listed = $derived(`${this.#place} ${this.shown.map(({ key }) => key).join(' ')}`);
  /** The hit whose details stand beside the list, where there is room. Another list clears it. */
  seen = $derived.by<Hit | null>(() => {
    void [this.listed, this.category];
    return null;
  });
  /** Changes with whatever makes it another list, which is read from its beginning. */
  readonly sought = $derived(`${this.listed} ${this.category} ${this.text}`);
  /** How many lines are drawn. */
  #limit = $derived.by(() => {
    void this.sought;
    return AT_ONCE;
  });
  readonly parts = $derived(
    this.shown
      .toSorted((one, other) => rank(one) - rank(other))
      .map((source) => this.#partOf(source)),
  );
  /** Whatever comes later stands below what shows already, where a finger may be on its way. */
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
  /** Sources that gave no answer to what is typed. */
  readonly failed = $derived(
    this.isOffline
      ? []
      : this.#asked.filter(({ failure, text }) => failure && text === this.text && text.trim()),
  );
  /** A source elsewhere has yet to answer. */
  readonly isSearching = $derived(
    !this.isOffline &&
      !!this.text.trim() &&
      this.#asked.some(({ text, isLoading }) => text !== this.text || isLoading),
  );
  /** Its first page is there, and the next one comes. */
  readonly isPaging = $derived(
    this.#asked.every(({ loaded, isLoading }) => loaded > 0 || !isLoading),
  );
  /** Only own records are shown, and other sources could be searched, too. */
  readonly canAskMore = $derived(
    !this.isOffline && !this.#asked.length && this.offered.some(({ search }) => search),
  );

  /** All that is found, drawn or not. */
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

  /** A record that was found without a search, as one of a source. */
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

  /** What the foods screen remembers for the way back to it. */
  get whereabouts(): Whereabouts {
    const { text, chosen: sources, category } = this;
    const seen = this.seen && { source: this.seen.source.key, item: this.seen.item };
    return {
      tab: this.#place,
      text,
      sources,
      category,
      lines: this.#limit,
      ...(seen && { seen }),
    };
  }
  resume({ tab, text, sources, category, lines, seen }: Whereabouts) {
    this.#place = tab;
    this.text = text;
    this.#choice = sources;
    this.#category = category;
    this.#limit = lines;
    this.seen = seen ? this.hitOf(seen.source, seen.item) : null;
  }

  open(tab: Tab) {
    this.#place = TABS.indexOf(tab);
    this.#category = '';
    // Among several sources nothing shows before something is typed; meals are few and to be seen.
    if (this.isMixed && this.tab !== FOODS) this.#choice = [LOCAL];
    void this.library.readSharing();
  }
  choose(key: string) {
    this.#choice = [key];
  }
  /** Takes a source in among those shown, or out again. */
  toggle(key: string) {
    const others = this.chosen.filter((one) => one !== key && one !== ALL);
    const chosen = this.chosen.includes(key) ? others : [...others, key];
    if (key !== ALL && chosen.length) this.#choice = chosen;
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
