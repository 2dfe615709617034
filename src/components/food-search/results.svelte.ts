import { ServerError } from '@/app/server/request';
import { translate } from '@/i18n';
import { QualityFilter } from './quality.svelte';
import type { OnlineSource } from './sources';
import type { Found } from './tabs';

const ALONE = 50;
const AMONG = 20;

/** Returns why a source hasn't answered, in the person's language. */
function whyNot({ label, isOpen }: OnlineSource, error: unknown): string {
  const source = translate(label, undefined, label);
  if (!(error instanceof ServerError)) return `${source}: ${(error as Error).message}`;
  const { status, values } = error;
  if (status === 401 || status === 403)
    return translate(isOpen ? 'foods.failure.refused' : 'foods.failure.key_refused', { source });
  return status === 429
    ? translate('errors.asked_too_often', { minutes: 1, ...values, source })
    : translate('foods.failure.no_answer', { source });
}

let answers = 0;
const arrivals = new WeakMap<Found, number>();
/**
 * Returns the number of the answer with which a record came, counted over all sources. It is 0 for
 * the person's own records.
 */
export const arrivalOf = (item: Found) => arrivals.get(item) ?? 0;

/** The results of an outside source for the last search. */
export class Results {
  text = $state('');
  #items = $state.raw<readonly Found[]>([]);
  total = $state(0);
  /** Whether the source has more results than were loaded. */
  #isCut = $state(false);
  isLoading = $state(false);
  /** Why there is no answer, in the person's language. */
  failure = $state('');
  readonly filter: QualityFilter | null;
  #page = $state(0);
  #size = 0;
  /** Whether one page is enough, because the source is searched alone. */
  #isLast = $state(false);
  readonly hasMore = $derived(this.#isCut && !(this.#isLast && this.#page > 0));
  /** The number of the search, so that answers to earlier ones are ignored. */
  #turn = 0;

  constructor(readonly source: OnlineSource) {
    this.filter = source.quality ? new QualityFilter(source.quality) : null;
  }

  /** How many results were loaded, whatever their grade. */
  readonly loaded = $derived(this.#items.length);
  readonly items = $derived.by(() => {
    const { filter } = this;
    return filter?.isActive ? this.#items.filter(filter.passes) : this.#items;
  });

  /**
   * Searches for a new text. If this source was searched alone before, the same results are also
   * used among other sources, because sources limit how often they may be asked.
   */
  search(text: string, isAmong: boolean): Promise<void> | undefined {
    // Among other sources the list goes on after the one page that is enough alone.
    if (isAmong) this.#isLast = false;
    if (text === this.text && !this.failure) return undefined;
    const { size = ALONE, last = false } = this.source.alone ?? {};
    this.text = text;
    this.#items = [];
    this.total = 0;
    this.#isCut = true;
    this.isLoading = false;
    this.#page = 0;
    this.#size = isAmong ? AMONG : size;
    this.#isLast = !isAmong && last;
    this.#turn += 1;
    return this.more();
  }

  /** Loads the next page, or tries again if the last one has failed. */
  async more(): Promise<void> {
    if (this.isLoading || !this.hasMore) return;
    const { search, keyOf, key } = this.source;
    const turn = this.#turn;
    this.isLoading = true;
    this.failure = '';
    try {
      const answer = await search(this.text, this.#page + 1, this.#size);
      if (turn !== this.#turn) return;
      const known = this.#items.map(keyOf);
      const fresh = answer.items.filter((item) => !known.includes(keyOf(item)));
      answers += 1;
      for (const item of fresh) arrivals.set(item, answers);
      this.#items = [...this.#items, ...fresh];
      this.total = answer.totalHits;
      this.#isCut = answer.hasMore;
      this.#page += 1;
    } catch (error) {
      console.warn(`[foods] ${key} did not answer:`, (error as Error).message);
      if (turn === this.#turn) this.failure = whyNot(this.source, error);
    } finally {
      if (turn === this.#turn) this.isLoading = false;
    }
  }
}
