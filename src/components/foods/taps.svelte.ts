import { createContext, onDestroy } from 'svelte';
import { get } from 'svelte/store';
import { navigateBack } from '@/app/navigation';
import { showError, showToast } from '@/app/notices';
import { settings } from '@/app/settings';
import type { Finder, Hit } from '@/components/ui/catalogue/finder.svelte';
import { FoodAmount } from '@/components/ui/catalogue/food-amount.svelte';
import { isOwn, MEALS } from '@/components/ui/catalogue/tabs';
import type { Check, HitTaps } from '@/components/ui/catalogue/taps';
import { Sheets } from '@/components/ui/sheets.svelte';
import { currentDate, handOver, readAhead } from '@/day';
import type { DiaryItem } from '@/domain/records';
import { create, edit } from './editing';
import { added, logAgain, logFoods, logMeal, logMeals, type Notice } from './picking';
import { Selection } from './selection.svelte';
import { SHEETS } from './sheets';
import type { Slot } from './slot';

/** What a tap does on the foods screen: rows and sheets call it here. */
export class FoodsTaps implements HitTaps {
  readonly sheets = new Sheets(SHEETS);
  readonly selection: Selection;
  /** null while the catalogue is only looked through. */
  slot = $state.raw<Slot | null>(null);
  /** Something is on its way into the diary. */
  isLogging = $state(false);
  #isGone = false;

  constructor(readonly finder: Finder) {
    this.selection = new Selection(finder);
    onDestroy(() => (this.#isGone = true));
  }

  /** For the diary, in the order in which they were picked; another tab or meal begins anew. */
  picked = $derived.by<readonly Hit[]>(() => {
    void [this.finder.tab, this.slot];
    return [];
  });

  readonly choose = (hit: Hit) => {
    const { finder, selection, slot } = this;
    const { item } = hit;
    if (selection.isOn) return isOwn(item) && selection.toggle(item);
    if (!slot) return edit(finder, item, slot);
    if (finder.tab === MEALS) return this.#log((slot) => logMeal(finder, item, slot));
    const amount = new FoodAmount(item);
    if (!settings.diaryPromptQuantity.get()) return this.add(amount);
    this.#expectLog(slot);
    this.sheets.open('amount', amount);
  };

  readonly openMenu = (hit: Hit) => {
    if (!this.selection.isOn) this.sheets.open('menu', hit);
  };

  readonly checkOf = (hit: Hit): Check | null => {
    const { selection, picked } = this;
    if (selection.isOn) {
      const toggle = isOwn(hit.item) ? () => selection.toggle(hit.item) : undefined;
      return { isOn: selection.ids.has(hit.item.id!), toggle };
    }
    if (!this.slot) return null;
    const others = picked.filter(({ key }) => key !== hit.key);
    const isOn = others.length < picked.length;
    return { isOn, toggle: () => (this.picked = isOn ? others : [...others, hit]) };
  };

  readonly create = (name = '') => create(this.finder, name, this.slot);

  add(amount: FoodAmount) {
    return this.#log((slot) => logFoods(this.finder, [amount], slot, added()));
  }
  addPicked() {
    const { finder, slot } = this;
    const items = this.picked.map(({ item }) => item);
    if (finder.tab === MEALS) return this.#log((slot) => logMeals(items, slot));
    const amounts = items.map((item) => new FoodAmount(item));
    if (!settings.diaryPromptQuantity.get()) return this.addAll(amounts);
    if (slot) this.#expectLog(slot);
    this.sheets.open('amounts', amounts);
  }
  addAll(amounts: readonly FoodAmount[]) {
    return this.#log((slot) => logFoods(this.finder, amounts, slot));
  }
  addAgain(name: string, entries: readonly DiaryItem[]) {
    return this.#log((slot) => logAgain(name, entries, slot));
  }

  /** The day is read while the amount is typed. */
  #expectLog({ date }: Slot) {
    readAhead(date ?? get(currentDate));
  }

  /** Turns what comes of it into words, and leads back to the diary unless something is left to do. */
  async #log(work: (slot: Slot) => Promise<Notice[]>) {
    const { slot } = this;
    if (!slot || this.isLogging) return;
    this.isLogging = true;
    try {
      for (const { text, duration, type } of await work(slot)) showToast(text, duration, type);
      // Whoever has left meanwhile is not to be led anywhere.
      if (this.#isGone) return;
      this.sheets.close();
      handOver({ lastMealAdded: slot.meal });
      void navigateBack();
    } catch (error) {
      showError((error as Error).message);
    } finally {
      this.isLogging = false;
    }
  }
}

export const [getTaps, setTaps] = createContext<FoodsTaps>();
