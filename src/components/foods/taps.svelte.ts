import { createContext, onDestroy } from 'svelte';
import { get } from 'svelte/store';
import { navigateBack } from '@/app/navigation';
import { showError, showToast } from '@/app/notices';
import { settings } from '@/app/settings';
import { hasValues, withNutrition, withWholeRecord } from '@/components/food-search/complete';
import type { Finder, Hit } from '@/components/food-search/finder.svelte';
import { FoodAmount } from '@/components/food-search/food-amount.svelte';
import { FOODS, isOwn, MEALS, type Found } from '@/components/food-search/tabs';
import type { RowCheckbox, HitTaps } from '@/components/food-search/taps';
import { Sheets } from '@/components/ui/sheets.svelte';
import { WideWindow } from '@/components/ui/wide-window';
import { currentDate, passToNextScreen, readDayAhead } from '@/day';
import { offStatus } from '@/data/sources/open-food-facts';
import { localDateStr } from '@/domain/dates';
import { findSameBarcode } from '@/domain/food-form';
import { productCode } from '@/domain/product-code';
import type { DiaryItem } from '@/domain/records';
import { translate } from '@/i18n';
import { now } from '@/platform/clock';
import { openEditor, openEmptyEditor } from './editing';
import { keepFound } from './own-records';
import { addedToast, logAgain, logFoods, logMeal, logMeals, type FoodsToast } from './picking';
import { productWith } from './scan/product';
import { Selection } from './selection.svelte';
import { SHEETS } from './sheets';
import type { Slot } from './slot';
import { Waiting } from './waiting.svelte';

/** What taps on the foods screen do. Rows and sheets call these methods. */
export class FoodsTaps implements HitTaps {
  readonly sheets = new Sheets(SHEETS);
  readonly selection: Selection;
  readonly waiting: Waiting;
  /** The place in the diary for which foods are picked. Null if there is none. */
  slot = $state.raw<Slot | null>(null);
  /** Whether something is being logged. */
  isLogging = $state(false);
  #isGone = false;

  constructor(readonly finder: Finder) {
    this.selection = new Selection(finder);
    this.waiting = new Waiting(finder);
    onDestroy(() => (this.#isGone = true));
  }

  /** The ticked hits, in this order. If another tab or meal is shown, none is ticked. */
  picked = $derived.by<readonly Hit[]>(() => {
    void [this.finder.tab, this.slot];
    return [];
  });

  readonly choose = async (hit: Hit) => {
    const { selection } = this;
    if (selection.isOn) return isOwn(hit.item) && selection.toggle(hit.item);
    if (this.awaited === hit) return;
    const whole = await this.#completed(hit);
    if (whole) this.#use(whole);
  };

  #use(hit: Hit) {
    const { finder, slot } = this;
    const { item, source } = hit;
    if (source.isImport) return openEditor(finder, item, slot);
    if (!slot) return this.#show(hit);
    if (!hasValues(hit)) return openEditor(finder, item, slot);
    if (finder.tab === MEALS) return this.#log((slot) => logMeal(finder, item, slot));
    return this.#measure(item, slot);
  }
  /** Where the food is logged whose amount is being typed. */
  #target: Slot | null = null;
  #measure(food: Found, slot: Slot) {
    const amount = new FoodAmount(food);
    this.#target = slot;
    if (!settings.diaryPromptQuantity.get()) return this.add(amount);
    this.#expectLog(slot);
    this.sheets.open('amount', amount);
  }

  readonly openScanner = () => {
    this.waiting.wanted = null;
    this.sheets.open('scanner', true);
  };
  readonly scan = async (code: string) => {
    const { finder, slot, waiting } = this;
    const lookup = { barcode: productCode(code) };
    const own = findSameBarcode(finder.library.own(FOODS).items, lookup);
    const found = own ? { food: own } : await waiting.for(lookup, productWith(lookup.barcode));
    if (!found) return;
    const { food, notice } = found;
    if (notice) showToast(notice.text, notice.duration, notice.type);
    if (slot && !notice && offStatus(food) === 'ok') return this.#measure(food, slot);
    if (slot || notice || own) return openEditor(finder, food, slot, FOODS);
    if (finder.tab !== FOODS) finder.open(FOODS);
    this.sheets.open('detail', finder.hitOf('off', food));
  };

  /**
   * Saves a result of an outside source to the catalogue. If it has no values, the editor opens so
   * that they can be typed.
   */
  async keep(hit: Hit) {
    const whole = await this.#completed(hit);
    if (!whole) return;
    if (hasValues(whole)) await keepFound(this.finder, whole.item);
    else openEditor(this.finder, whole.item, null);
  }

  get awaited() {
    return this.waiting.wanted;
  }
  /**
   * Returns the hit with its whole record. This is a promise only if something has to be loaded, so
   * that otherwise a sheet opens at once.
   */
  #completed(hit: Hit): Hit | Promise<Hit | null> {
    this.waiting.wanted = null;
    const whole = withWholeRecord(hit);
    return whole instanceof Promise ? this.waiting.for(hit, whole) : whole;
  }

  readonly #wideWindow = new WideWindow(1440);
  /** Whether details are shown in a column beside the list. */
  readonly hasColumn = $derived.by(() => this.#wideWindow.current && !this.selection.isOn);
  get seen(): Hit | null {
    const { seen } = this.finder;
    return seen && this.asListed(seen);
  }
  set seen(hit: Hit | null) {
    this.finder.seen = hit;
  }
  readonly isSeen = (hit: Hit) => this.hasColumn && hit.key === this.seen?.key;

  /**
   * Returns the hit with its current record, which may have been edited. Returns null if the record
   * was deleted.
   */
  asListed(hit: Hit): Hit | null {
    if (!isOwn(hit.item)) return hit;
    const { library, tab } = this.finder;
    const item = library.own(tab).items.find(({ id }) => id === hit.item.id);
    return item ? { ...hit, item } : null;
  }

  #show(hit: Hit) {
    if (this.hasColumn) this.seen = hit;
    else if (this.finder.tab === FOODS) this.sheets.open('detail', hit);
    else openEditor(this.finder, hit.item, null);
  }

  readonly openParts = (hit: Hit) => {
    const { item } = hit;
    const { texts } = this.finder.tab;
    this.sheets.open('parts', {
      title: { key: texts.partsOf, values: { name: item.name } },
      items: item.items ?? [],
      add: this.slot ? { label: texts.addThis, run: () => this.choose(hit) } : undefined,
    });
  };

  readonly openMenu = (hit: Hit) => {
    this.waiting.wanted = null;
    if (!this.selection.isOn) this.sheets.open('menu', hit);
  };

  readonly checkOf = (hit: Hit): RowCheckbox | null => {
    const { selection, picked } = this;
    if (selection.isOn) {
      const toggle = isOwn(hit.item) ? () => selection.toggle(hit.item) : undefined;
      return { isOn: selection.ids.has(hit.item.id!), toggle };
    }
    if (!this.slot) return null;
    if (hit.source.isImport) return { isOn: false };
    const others = picked.filter(({ key }) => key !== hit.key);
    const isOn = others.length < picked.length;
    return { isOn, toggle: () => (this.picked = isOn ? others : [...others, hit]) };
  };

  readonly create = (name = '') => openEmptyEditor(this.finder, name, this.slot);

  /**
   * Logs a food whose details are shown. It goes into today, because nothing here names the day that
   * the diary has shown last. The person stays on this screen.
   */
  addTo(hit: Hit, meal: number, name: string) {
    const { finder } = this;
    const target = { meal, date: localDateStr(now()), name };
    if (finder.tab === MEALS) return this.#log((slot) => logMeal(finder, hit.item, slot), target);
    return this.#measure(hit.item, target);
  }

  add(amount: FoodAmount) {
    return this.#log(
      (slot) => logFoods(this.finder, [amount], slot, addedToast(slot)),
      this.#target,
    );
  }
  async addPicked() {
    const { finder, slot, picked } = this;
    const items = picked.map(({ item }) => item);
    if (finder.tab === MEALS) return this.#log((slot) => logMeals(items, slot));
    if (this.isLogging) return;
    this.isLogging = true;
    const wholes = await Promise.all(picked.map(withNutrition)).finally(
      () => (this.isLogging = false),
    );
    if (this.#isGone || this.picked !== picked) return;
    const names = items.flatMap(({ name }, place) => (wholes[place] ? [] : name)).join(', ');
    if (names) showError(translate('foods.off_skipped', { names }));
    const amounts = wholes.flatMap((hit) => (hit ? new FoodAmount(hit.item) : []));
    if (!amounts.length) return;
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

  /** Reads the day early, while the person types the amount. */
  #expectLog({ date }: Slot) {
    readDayAhead(date ?? get(currentDate));
  }

  /**
   * Logs something and shows the result. Then it leads back to the diary, unless the person has
   * chosen the meal on this screen.
   */
  async #log(work: (slot: Slot) => Promise<FoodsToast[]>, slot: Slot | null = this.slot) {
    if (!slot || this.isLogging) return;
    this.isLogging = true;
    try {
      for (const { text, duration, type } of await work(slot)) showToast(text, duration, type);
      // The person may have left this screen meanwhile.
      if (this.#isGone) return;
      this.sheets.close();
      // The list may have got a new food: what an outside source has found is now the person's own.
      if (slot.name !== undefined) return void this.finder.library.load();
      passToNextScreen({ lastMealAdded: slot.meal, lastDateAdded: slot.date });
      void navigateBack();
    } catch (error) {
      showError((error as Error).message);
    } finally {
      this.isLogging = false;
    }
  }
}

export const [getTaps, setTaps] = createContext<FoodsTaps>();
