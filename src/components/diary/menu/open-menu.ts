/*
 * Opens the menu of an entry or a meal from the actions that the features offer. The loaders are
 * collected once, at import; a tap awaits those for its kind of target, keeps the actions that fit
 * and hands them to `diary.open`. The target takes its date at the tap, so a change of day while
 * the actions load doesn't redirect them.
 */
import type { DateKey, DiaryItem } from '@/domain/records';
import type { Diary } from '../diary.svelte';
import { entryName } from '../entry-text';
import type { Label, MenuAction } from '../feature';
import { featureRows } from '../features';
import type { Meal } from '../shown-day.svelte';

const forEntries = featureRows.flatMap(({ entryActions }) => entryActions ?? []);
const forMeals = featureRows.flatMap(({ mealActions }) => mealActions ?? []);

function openMenu<Target>(
  diary: Diary,
  title: Label,
  target: Target & { date: DateKey },
  actions: readonly MenuAction<Target>[],
) {
  // An action without `fits` is offered for every target.
  const choices = actions
    .filter(({ fits }) => fits?.(target) ?? true)
    .map((action) => ({ ...action, run: () => action.run(target, diary) }));
  diary.open({ kind: 'menu', title, choices });
}

export function openEntryMenu(diary: Diary, item: DiaryItem) {
  const target = { date: diary.day.date, item };
  return diary.attempt(async () => {
    // If one load fails no menu opens, rather than one that lacks some actions.
    const loaded = await Promise.all(forEntries.map((load) => load()));
    const actions = loaded.flatMap(({ entryActions }) => entryActions);
    openMenu(diary, (t) => entryName(item, t), target, actions);
  });
}

export async function openMealMenu(diary: Diary, meal: Meal) {
  // While the day loads it isn't known what the meal contains, and so what can be done with it.
  if (!diary.day.isLoaded) return;
  const target = { date: diary.day.date, meal };
  const { length } = meal.entries;
  await diary.attempt(async () => {
    const loaded = await Promise.all(forMeals.map((load) => load()));
    const actions = loaded.flatMap(({ mealActions }) => mealActions);
    // The name is looked up on each call, but the count stays as it was at the tap.
    const title: Label = (t) =>
      t('diary.menu.meal', { meal: diary.day.nameOf(meal.slot), count: length });
    openMenu(diary, title, target, actions);
  });
}
