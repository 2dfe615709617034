import { onDestroy } from 'svelte';
import { showError } from '@/app/notices';
import type { Finder, Hit } from '@/components/food-search/finder.svelte';

/** A search for the product with this barcode. */
interface Lookup {
  barcode: string;
}
type Wanted = Hit | Lookup;

/** What the person waits for. If they do something else meanwhile, the answer is ignored. */
export class Waiting {
  #isGone = false;

  constructor(readonly finder: Finder) {
    onDestroy(() => (this.#isGone = true));
  }

  /** Another search ends the waiting, too. */
  wanted = $derived.by<Wanted | null>(() => {
    void this.finder.sought;
    return null;
  });
  readonly barcode = $derived(this.wanted && 'barcode' in this.wanted ? this.wanted.barcode : '');

  /**
   * Returns the answer. Returns null if the work has failed, or if the person doesn't wait for it
   * any more.
   */
  async for<Answer>(wanted: Wanted, work: Promise<Answer>): Promise<Answer | null> {
    const isWanted = () => !this.#isGone && this.wanted === wanted;
    this.wanted = wanted;
    try {
      const answer = await work;
      return isWanted() ? answer : null;
    } catch (error) {
      if (isWanted()) showError((error as Error).message);
      return null;
    } finally {
      if (isWanted()) this.wanted = null;
    }
  }
}
