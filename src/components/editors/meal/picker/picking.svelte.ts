/*
 * Turns taps and scanned barcodes in the ingredient search into foods for a meal. Chosen, ticked
 * and scanned results run through one guard that lets a single job work at a time, and `isTaking`
 * shows that state to the rows. Results are completed with nutrition and copied to the person's
 * records where needed, and what succeeds goes to `onpick` in one call. A scan that matches an own
 * food skips these steps.
 */
import { showError, showSuccess } from '@/app/notices';
import { settings } from '@/app/settings';
import { withNutrition } from '@/components/food-search/complete';
import type { Finder, Hit } from '@/components/food-search/finder.svelte';
import { makeOwn } from '@/components/food-search/make';
import { FOODS, type Found } from '@/components/food-search/tabs';
import type { RowCheckbox, HitTaps } from '@/components/food-search/taps';
import { lookupBarcode } from '@/data/sources/open-food-facts';
import { findSameBarcode } from '@/domain/food-form';
import { translate } from '@/i18n';

/** What taps do in the search for ingredients. */
export class Picking implements HitTaps {
  /** Whether something is being saved to the catalogue. */
  isTaking = $state(false);

  constructor(
    readonly finder: Finder,
    readonly onpick: (foods: readonly Found[]) => void,
  ) {}

  /** The ticked results of all sources, in the order in which they were ticked. */
  picked = $derived.by<readonly Hit[]>(() => {
    // Reading the tab makes it a dependency, so switching tabs empties the selection. Between
    // switches, the assignment in `checkOf` overrides the derived value.
    void this.finder.tab;
    return [];
  });

  readonly choose = (hit: Hit) => this.#take([hit]);
  readonly takePicked = () => this.#take(this.picked);

  readonly checkOf = (hit: Hit): RowCheckbox => {
    // Hits are compared by key, not by object, so a result that was loaded again still counts as
    // ticked. If removing its key shortens the list, the hit was in it.
    const others = this.picked.filter(({ key }) => key !== hit.key);
    const isOn = others.length < this.picked.length;
    const toggle = () => void (this.picked = isOn ? others : [...others, hit]);
    // Without a `toggle`, the selection can't change through a checkbox while its hits are being
    // saved.
    return { isOn, toggle: this.isTaking ? undefined : toggle };
  };

  readonly scan = (code: string) =>
    this.#alone(async () => {
      const foods = this.finder.library.own(FOODS).items;
      // Own foods are searched first, so a known barcode needs no lookup, works with Open Food
      // Facts turned off and makes no second copy.
      const own = findSameBarcode(foods, { barcode: code });
      if (own) return this.onpick([own]);
      if (!settings.offEnabled.get())
        return showError(translate('meal_editor.picker.scan_off_disabled'));
      try {
        const found = await lookupBarcode(code);
        if (found) await this.#bring([this.finder.hitOf('off', found)]);
        else showError(translate('meal_editor.picker.scan_not_found'));
      } catch (error) {
        showError(translate('food_editor.toast.scan_failed', { error: (error as Error).message }));
      }
    });

  #take = (hits: readonly Hit[]) => this.#alone(() => this.#bring(hits));
  /**
   * A call during a running job is dropped, not queued, so a double tap can't save a food twice.
   * The flag is reset even if the work fails.
   */
  async #alone(work: () => Promise<void>) {
    if (this.isTaking) return;
    this.isTaking = true;
    await work().finally(() => (this.isTaking = false));
  }

  /**
   * Uses the results as ingredients. Those that aren't the person's own records are first copied to
   * the catalogue.
   */
  async #bring(hits: readonly Hit[]) {
    const { tab, library } = this.finder;
    const own: Found[] = [];
    let isNew = false;
    // One hit after the other is handled, which keeps the ticked order. A hit that fails or has no
    // values shows its own error and the rest go on: of three hits with one failure, two reach
    // `onpick`.
    for (const hit of hits) {
      try {
        const whole = await withNutrition(hit);
        if (!whole) {
          const { name } = hit.item;
          showError(translate('meal_editor.errors.off_no_values', { name }));
          continue;
        }
        const made = await makeOwn({ tab, isMixed: false }, whole.item);
        // Without a new copy, the completed item itself is used.
        own.push(made ?? whole.item);
        isNew ||= !!made;
      } catch (error) {
        showError(translate('meal_editor.picker.save_failed', { error: (error as Error).message }));
      }
    }
    if (isNew) {
      showSuccess(translate('foods.toast.saved_to_catalog'));
      // Not awaited, so the ingredients are handed over without waiting for the list to reload.
      void library.load();
    }
    if (own.length) this.onpick(own);
  }
}
