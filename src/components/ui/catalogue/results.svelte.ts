/*
 * Collects the pages of one source's answer to the current search. A new search resets everything
 * and fetches the first page, and later calls append the next one.
 */
import type { Elsewhere } from './sources';
import type { Found } from './tabs';

/** What a source elsewhere has answered to the last search. */
export class Results {
  text = $state('');
  items = $state.raw<readonly Found[]>([]);
  total = $state(0);
  hasMore = $state(false);
  isLoading = $state(false);
  #page = 0;
  #size = 0;
  /** Counts the searches: an answer to an earlier one comes too late. */
  #turn = 0;

  constructor(readonly source: Elsewhere) {}

  search(text: string, size: number): Promise<void> | undefined {
    if (text === this.text && size === this.#size) return undefined;
    this.text = text;
    this.items = [];
    this.total = 0;
    // Assumed until an answer says otherwise, or `more` would return at once.
    this.hasMore = true;
    // A request for the earlier text may still run and must not block this one.
    this.isLoading = false;
    this.#page = 0;
    this.#size = size;
    this.#turn += 1;
    return this.more();
  }

  async more(): Promise<void> {
    if (this.isLoading || !this.hasMore) return;
    const { search, keyOf, key } = this.source;
    const turn = this.#turn;
    this.isLoading = true;
    try {
      const answer = await search(this.text, this.#page + 1, this.#size);
      // The text changed meanwhile, so this answer is dropped.
      if (turn !== this.#turn) return;
      const items = [...this.items];
      for (const item of answer.items)
        if (!items.some((one) => keyOf(one) === keyOf(item))) items.push(item);
      this.items = items;
      this.total = answer.totalHits;
      this.hasMore = answer.hasMore;
      // Counted only after success, so after a failure `more` asks for the same page again.
      this.#page += 1;
    } catch (error) {
      console.warn(`[foods] ${key} did not answer:`, (error as Error).message);
    } finally {
      if (turn === this.#turn) this.isLoading = false;
    }
  }
}
