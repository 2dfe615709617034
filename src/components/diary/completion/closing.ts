import { confirmDialog, showInfo, showSuccess } from '@/app/notices';
import { settings } from '@/app/settings';
import { setDayCompletion, setMealCompletion } from '@/day';
import { translate } from '@/i18n';
import { deviceStorage } from '@/platform/browser-storage';
import type { Diary } from '../diary.svelte';

const TIP_SHOWN = 'zv:dayCompletionMealTipShown';

/** Tells people without meal reminders, once, that they can have some. */
function tellOfReminders() {
  if (settings.notifMealReminders.get()) return;
  if (deviceStorage.read(TIP_SHOWN) === '1') return;
  deviceStorage.write(TIP_SHOWN, '1');
  showInfo(translate('diary.day_complete.meal_reminders_hint'));
}

/**
 * Closes the day. If some meals are empty and unmarked, the person is asked first. If they agree,
 * these meals count as skipped.
 */
export async function closeDay(diary: Diary) {
  const { date, stored, meals } = diary.day;
  const empty = meals.filter(
    ({ slot, entries }) => !entries.length && !stored?.completed_meals?.includes(slot),
  );
  const names = empty.map(({ name }) => name).join(', ');
  const agreed =
    !names ||
    (await confirmDialog({
      title: translate('diary.day_complete.confirm_empty_title'),
      message: translate('diary.day_complete.confirm_empty_msg', { names }),
      confirmText: translate('diary.day_complete.confirm_empty_ok'),
      cancelText: translate('diary.day_complete.confirm_empty_cancel'),
    }));
  if (!agreed) return;
  await diary.attempt(async () => {
    // If the mark of a meal can't be saved, the person is only asked about it again. The day is
    // marked after its meals.
    for (const { slot } of empty) setMealCompletion(date, slot, true).catch(() => {});
    await setDayCompletion(date, true);
    showSuccess(translate('diary.day_complete.marked_toast'));
    tellOfReminders();
  });
}

/** Removes the day's mark. The marks of its meals stay. */
export const reopenDay = (diary: Diary) =>
  diary.attempt(async () => {
    await setDayCompletion(diary.day.date, false);
    showInfo(translate('diary.day_complete.unmarked_toast'));
  });

/** Marks or unmarks a meal. Marking the last one closes the day. */
export async function toggleMeal(diary: Diary, slot: number) {
  const { date, stored, meals } = diary.day;
  const isMarked = !!stored?.completed_meals?.includes(slot);
  await diary.attempt(async () => {
    const marked = await setMealCompletion(date, slot, !isMarked);
    const isLast = !isMarked && meals.every((meal) => marked.includes(meal.slot));
    if (!isLast || stored?.completed_at) return;
    await setDayCompletion(date, true).then(
      () => showSuccess(translate('diary.day_complete.auto_marked_toast')),
      () => {},
    );
  });
}
