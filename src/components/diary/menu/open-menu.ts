import type { DateKey, DiaryItem } from '@/domain/records';
import type { Diary } from '../diary.svelte';
import { itemsText } from '../entry-text';
import type { MenuAction } from '../feature';
import { rows } from '../features';
import type { Meal } from '../shown-day.svelte';

const forEntries = rows.flatMap(({ entryActions }) => entryActions ?? []);
const forMeals = rows.flatMap(({ mealActions }) => mealActions ?? []);

function openMenu<Target>(
  diary: Diary,
  title: string,
  target: Target & { date: DateKey },
  actions: readonly MenuAction<Target>[],
) {
  const choices = actions
    .filter(({ fits }) => fits?.(target) ?? true)
    .map((action) => ({ ...action, run: () => action.run(target, diary) }));
  diary.open({ kind: 'menu', title, choices });
}

export function openEntryMenu(diary: Diary, item: DiaryItem) {
  const target = { date: diary.day.date, item };
  return diary.attempt(async () => {
    const loaded = await Promise.all(forEntries.map((load) => load()));
    const actions = loaded.flatMap(({ entryActions }) => entryActions);
    openMenu(diary, item.name, target, actions);
  });
}

export async function openMealMenu(diary: Diary, meal: Meal) {
  // It doesn't know yet what is in it.
  if (!diary.day.isLoaded) return;
  const target = { date: diary.day.date, meal };
  const { length } = meal.entries;
  await diary.attempt(async () => {
    const loaded = await Promise.all(forMeals.map((load) => load()));
    const actions = loaded.flatMap(({ mealActions }) => mealActions);
    openMenu(diary, `${meal.name} · ${length ? itemsText(length) : 'empty'}`, target, actions);
  });
}
