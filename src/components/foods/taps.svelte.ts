import { createContext, onDestroy } from 'svelte';
import { navigateBack } from '@/app/navigation';
import { showError, showToast } from '@/app/notices';
import { settings } from '@/app/settings';
import type { Action } from '@/components/ui/ActionSheet.svelte';
import { findScrollContainer } from '@/components/ui/scroll';
import { handOver } from '@/day';
import type { DiaryItem, MealDraft } from '@/domain/records';
import { translate } from '@/i18n';
import { clone, copyShared, keepFound, removeItem } from './catalogue';
import { AmountDraft } from './draft.svelte';
import { edit } from './editing';
import type { Finder, Slot } from './finder.svelte';
import { logAgain, logFood, logFoods, logMeal, logMeals, type Notice } from './picking';
import { Selection } from './selection.svelte';
import { FOODS, isOwn, MEALS, type Found } from './tabs';

/** What lies over the screen: one thing at a time. */
export type Overlay =
  | { kind: 'menu'; item: Found; actions: readonly ItemAction[] }
  | { kind: 'amount'; draft: AmountDraft }
  | { kind: 'amounts'; drafts: readonly AmountDraft[] };

interface ItemAction extends Action {
  fits: boolean;
  run: () => unknown;
}

/** Another list is read from its beginning. */
const fromTop = () => findScrollContainer()?.scrollTo({ top: 0, behavior: 'instant' });

/** All that a tap does: rows, menus and sheets call it here. */
export class Taps {
  overlay = $state.raw<Overlay | null>(null);
  /** For the diary, in the order in which they were picked. */
  picked = $state.raw<readonly Found[]>([]);
  /** Something is on its way into the diary. */
  isLogging = $state(false);
  readonly selection: Selection;
  #isGone = false;

  constructor(readonly finder: Finder) {
    this.selection = new Selection(finder);
    onDestroy(() => (this.#isGone = true));
  }

  readonly close = () => {
    this.overlay = null;
  };

  /** The diary asks for something, or no longer does. */
  pickFor(slot: Slot | null) {
    this.finder.slot = slot;
    this.picked = [];
  }
  search(text: string) {
    this.finder.text = text;
    fromTop();
  }
  openTab(place: number) {
    this.picked = [];
    this.#change(() => this.finder.open(place));
  }
  chooseSource(key: string) {
    this.#change(() => this.finder.choose(key));
  }
  toggleSource(key: string) {
    this.#change(() => this.finder.toggle(key));
  }
  #change(list: () => void) {
    this.selection.end();
    list();
    fromTop();
  }

  /** A row was tapped. */
  choose(item: Found) {
    const { finder, selection } = this;
    if (selection.isOn) return isOwn(item) && selection.toggle(item);
    if (!finder.slot) return edit(finder, item);
    if (finder.tab === MEALS) return this.#log((slot) => logMeal(finder, item, slot));
    const draft = new AmountDraft(item);
    if (!settings.diaryPromptQuantity.get()) return this.add(draft);
    this.overlay = { kind: 'amount', draft };
  }

  openMenu(item: Found) {
    if (this.selection.isOn) return;
    this.overlay = {
      kind: 'menu',
      item,
      actions: this.#actionsOf(item).filter(({ fits }) => fits),
    };
  }
  #actionsOf(item: Found): ItemAction[] {
    const { finder } = this;
    const own = isOwn(item);
    return [
      {
        label: 'Save to My Catalog',
        icon: 'bookmark_add',
        fits: !!item._shared_by,
        run: () => copyShared(finder, item),
      },
      {
        label: translate('foods.detail.edit'),
        icon: 'edit',
        fits: own,
        run: () => edit(finder, item),
      },
      {
        label: 'Clone',
        icon: 'content_copy',
        fits: own && finder.tab !== FOODS,
        run: () => clone(finder, item as MealDraft),
      },
      {
        label: 'Select Multiple',
        icon: 'checklist',
        fits: own && !finder.slot,
        run: () => this.selection.start(item),
      },
      {
        label: translate('common.delete'),
        icon: 'delete',
        danger: true,
        fits: own,
        run: () => removeItem(finder, item),
      },
      {
        label: 'Save to My Foods',
        icon: 'bookmark_add',
        fits: item.id === undefined,
        run: () => keepFound(finder, item),
      },
    ];
  }

  /** Puts it to the others that are picked, or takes it away again. */
  pick(item: Found) {
    const others = this.picked.filter((one) => one !== item);
    this.picked = others.length < this.picked.length ? others : [...others, item];
  }
  readonly #unpick = (item: Found) => {
    this.picked = this.picked.filter((one) => one !== item);
    if (this.overlay?.kind !== 'amounts') return;
    const drafts = this.overlay.drafts.filter(({ food }) => food !== item);
    this.overlay = { kind: 'amounts', drafts };
  };

  add(draft: AmountDraft) {
    return this.#log((slot) => logFood(this.finder, draft, slot));
  }
  addPicked() {
    const { finder, picked } = this;
    if (finder.tab === MEALS) return this.#log((slot) => logMeals(picked, slot, this.#unpick));
    const drafts = picked.map((item) => new AmountDraft(item));
    if (!settings.diaryPromptQuantity.get()) return this.addAll(drafts);
    this.overlay = { kind: 'amounts', drafts };
  }
  addAll(drafts: readonly AmountDraft[]) {
    return this.#log((slot) => logFoods(this.finder, drafts, slot, this.#unpick));
  }
  addAgain(name: string, entries: readonly DiaryItem[]) {
    return this.#log((slot) => logAgain(name, entries, slot));
  }

  /** Turns what comes of it into words, and leads back to the diary unless something is left to do. */
  async #log(work: (slot: Slot) => Promise<Notice[]>) {
    const { slot } = this.finder;
    if (!slot || this.isLogging) return;
    this.isLogging = true;
    try {
      for (const { text, duration, type } of await work(slot)) showToast(text, duration, type);
      // Whoever has left meanwhile is not to be led anywhere.
      if (this.#isGone) return;
      this.close();
      handOver({ lastMealAdded: slot.meal });
      void navigateBack();
    } catch (error) {
      showError((error as Error).message);
    } finally {
      this.isLogging = false;
    }
  }
}

export const [getTaps, setTaps] = createContext<Taps>();
