/*
 * Turns taps on entries into calls on the diary: they open a sheet or the menu, or remove
 * something. While a mode is on, it receives the taps that would edit an entry.
 */
import { removeDiaryItem, removeSplitChild } from '@/day';
import type { IngredientRef } from '@/domain/day';
import type { DateKey, DiaryItem } from '@/domain/records';
import { getDiary, type Diary } from './diary.svelte';
import { openEntryMenu } from './menu/open-menu';

export function editEntry(diary: Diary, item: DiaryItem, date: DateKey) {
  const { uuid, meal } = item;
  if (item.type === 'quick_calories') diary.open({ kind: 'energy', date, meal, item });
  else diary.open({ kind: 'amount', date, uuid, item });
}

/** Returns what taps on an entry do, for every row that shows one. */
export function getEntryTaps() {
  // Reads Svelte's context, so `getEntryTaps` must be called while a component is being set up.
  const diary = getDiary();
  const { day } = diary;
  return {
    /** Set while several entries are being chosen. */
    get mode() {
      // A getter, so that each read sees the current mode and not the one at setup.
      return diary.mode;
    },
    edit: (item: DiaryItem) =>
      diary.mode ? diary.mode.ontap(item) : editEntry(diary, item, day.date),
    // In a mode, no menu opens.
    openMenu: (item: DiaryItem) => void (diary.mode || openEntryMenu(diary, item)),
    editIngredient({ uuid, _splitItems }: DiaryItem, place: number) {
      const item = _splitItems![place]!;
      // `uuid` belongs to the whole entry. The ingredient is found by its `place` in
      // `_splitItems`.
      const ingredient = { uuid, place, name: item.name };
      diary.open({ kind: 'amount', date: day.date, uuid, item, ingredient });
    },
    removeIngredient: (ingredient: IngredientRef) =>
      diary.attempt(() => removeSplitChild(ingredient, day.date)),
    removeAtOnce: ({ uuid }: DiaryItem) => diary.attempt(() => removeDiaryItem(uuid, day.date)),
  };
}
