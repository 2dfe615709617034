/*
 * Carries out the taps on the diary: they open an overlay, lead to another page or change the
 * day's entries. A single field holds the overlay, so opening one replaces the last. Changes made
 * in a sheet go through `#save`, which needs that overlay to be open; deletions go straight to
 * `#attempt`, which turns a rejection into a message and `false`.
 */
import { createContext } from 'svelte';
import { navigateTo } from '@/app/navigation';
import { confirmDialog, showError, showSuccess } from '@/app/notices';
import type { Action } from '@/components/ui/ActionSheet.svelte';
import { readScroll } from '@/components/ui/scroll';
import {
  addQuickCalories,
  handOver,
  loadEntry,
  removeDiaryItem,
  removeSplitChild,
  updateDiaryItem,
  updateSplitChild,
} from '@/day';
import type { IngredientRef } from '@/domain/day';
import { quickCalories } from '@/domain/entry';
import type { DateKey, DiaryItem } from '@/domain/records';
import { applyTimeOfDay } from '@/domain/time-of-day';
import { translate } from '@/i18n';
import { now } from '@/platform/clock';
import { AmountDraft, EnergyDraft } from './drafts.svelte';
import type { Meal, ShownDay } from './shown-day.svelte';

/** What lies over the diary: one thing at a time, for the date that it was opened for. */
export type Overlay =
  | { kind: 'item menu'; date: DateKey; item: DiaryItem }
  | { kind: 'move item'; date: DateKey; item: DiaryItem }
  | { kind: 'amount'; draft: AmountDraft }
  | { kind: 'energy'; draft: EnergyDraft; mealName?: string }
  | { kind: 'jump' };

interface ItemAction extends Action {
  run: (item: DiaryItem, date: DateKey) => void;
}

/** All that a tap does: rows, menus and sheets call it here. */
export class Taps {
  overlay = $state.raw<Overlay | null>(null);

  constructor(readonly day: ShownDay) {}

  /**
   * One list serves all entries, because the item and its date arrive as arguments.
   */
  readonly itemActions: ItemAction[] = [
    { label: 'Edit', icon: 'edit', run: (item, date) => this.edit(item, date) },
    {
      label: 'Move to Meal',
      icon: 'swap_horiz',
      run: (item, date) => (this.overlay = { kind: 'move item', date, item }),
    },
    {
      label: translate('common.delete'),
      icon: 'delete',
      danger: true,
      run: (item, date) => void this.remove(item, date),
    },
  ];

  readonly close = () => {
    this.overlay = null;
  };

  addFood({ slot }: Meal) {
    // The scroll position is read before the navigation, while the diary is still on the screen.
    handOver({ diaryScrollY: readScroll() });
    void navigateTo(`/foods?pick=1&meal=${slot}&date=${this.day.date}`);
  }

  addEnergy({ slot, name }: Meal) {
    // No entry is given to this draft, and that is how `saveEnergy` knows that it has to add one.
    const draft = new EnergyDraft(this.day.date, slot);
    this.overlay = { kind: 'energy', draft, mealName: name };
  }

  /**
   * Menus pass the date that they were opened for; without one the shown day counts. Quick
   * calories are edited by their energy, other entries by their amount.
   */
  edit(item: DiaryItem, date = this.day.date) {
    this.overlay =
      item.type === 'quick_calories'
        ? { kind: 'energy', draft: new EnergyDraft(date, item.meal, item) }
        : { kind: 'amount', draft: new AmountDraft(date, item) };
  }

  /**
   * The entry must be split already, and `place` must be an index of `_splitItems`; otherwise
   * reading the ingredient's name throws.
   */
  editIngredient(item: DiaryItem, place: number) {
    const ingredient = item._splitItems![place]!;
    // With this reference `saveAmount` changes the ingredient inside its entry, not an entry of
    // its own.
    const ref = { uuid: item.uuid, place, name: ingredient.name };
    this.overlay = { kind: 'amount', draft: new AmountDraft(this.day.date, ingredient, ref) };
  }

  openMenu(item: DiaryItem) {
    this.overlay = { kind: 'item menu', date: this.day.date, item };
  }

  jump() {
    this.overlay = { kind: 'jump' };
  }

  goTo(date: DateKey) {
    // An overlay belongs to the date that it was opened for, so it is closed before another day
    // loads.
    this.close();
    void loadEntry(date);
  }

  saveAmount(draft: AmountDraft) {
    const { date, item, ingredient } = draft;
    return this.#save(async () => {
      // The draft is read inside `#save`, so the sheet also comes back if reading fails. The
      // result is a function: for an ingredient it is applied here, for an entry it is passed on.
      const change = await draft.read();
      if (ingredient) await updateSplitChild(ingredient, change(item), date);
      else await updateDiaryItem((item as DiaryItem).uuid, change, date);
      showSuccess(translate('diary.toast.updated'));
    });
  }

  saveEnergy(draft: EnergyDraft) {
    const { date, meal, item, time } = draft;
    const entry = draft.read();
    // This check comes before `#save`, so a wrong value leaves the sheet open with its text.
    if (!entry) return showError(`Enter a positive ${draft.unit} value.`);
    return this.#save(async () => {
      // A new entry ends here, without the message that an update shows.
      if (!item) return addQuickCalories({ ...entry, meal, date });
      const addedAt = applyTimeOfDay(item.addedAt, time, now());
      await updateDiaryItem(item.uuid, { ...quickCalories(entry), addedAt }, date);
      showSuccess(translate('diary.toast.updated'));
    });
  }

  move(item: DiaryItem, meal: Meal, date: DateKey) {
    return this.#save(async () => {
      await updateDiaryItem(item.uuid, { meal: meal.slot }, date);
      showSuccess(`Moved to ${meal.name}`);
    });
  }

  async remove(item: DiaryItem, date = this.day.date) {
    const name = item.name || translate('diary.confirm.remove_fallback');
    const agreed = await confirmDialog({
      title: translate('diary.confirm.remove_item', { name }),
      message: 'This will remove it from your diary.',
      confirmText: 'Remove',
      dangerous: true,
    });
    // Nothing has changed up to here, so a refusal needs no undoing.
    if (!agreed) return;
    await this.#attempt(async () => {
      await removeDiaryItem(item.uuid, date);
      showSuccess(translate('diary.toast.item_removed'));
    });
  }

  /** Nobody is asked: so a second quick tap must not take the next one as well. */
  #removing = false;
  async #removeAtOnce(work: () => Promise<unknown>) {
    // One flag covers entries and ingredients, so a tap on either is dropped while the other is
    // being removed.
    if (this.#removing) return;
    this.#removing = true;
    await this.#attempt(work);
    // `#attempt` catches a rejection of the work, so this line is reached after a failure too and
    // later taps work again.
    this.#removing = false;
  }
  removeAtOnce = (item: DiaryItem) =>
    this.#removeAtOnce(() => removeDiaryItem(item.uuid, this.day.date));
  removeIngredient = (ref: IngredientRef) =>
    this.#removeAtOnce(() => removeSplitChild(ref, this.day.date));

  async #attempt(work: () => Promise<unknown>): Promise<boolean> {
    try {
      // The work is also started inside the `try`, so an error that it throws at once is reported
      // in the same way.
      await work();
      return true;
    } catch (error) {
      showError((error as Error).message);
      return false;
    }
  }

  /**
   * The sheet closes at once, for the day shows the change already. If it can't be saved the sheet
   * comes back, with all that was typed.
   */
  async #save(work: () => Promise<unknown>) {
    const sheet = this.overlay;
    // The first tap on the save button has closed the sheet, so a second one finds no overlay and
    // ends here instead of saving twice.
    if (!sheet) return;
    this.close();
    // The sheet returns only if nothing else was opened meanwhile, so a late failure doesn't
    // replace what the person is using now.
    if (!(await this.#attempt(work))) this.overlay ??= sheet;
  }
}

/**
 * A parent component has to call `setTaps` first, because `getTaps` throws where no value was set.
 */
export const [getTaps, setTaps] = createContext<Taps>();
