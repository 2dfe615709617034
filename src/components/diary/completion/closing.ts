import { confirmDialog, showInfo, showSuccess } from '@/app/notices';
import { settings } from '@/app/settings';
import { setDayCompletion, setMealCompletion } from '@/day';
import { translate } from '@/i18n';
import type { Diary } from '../diary.svelte';

const TIP_SHOWN = 'zv:dayCompletionMealTipShown';

/** Tells people without meal reminders, once, that there are some. */
function tellOfReminders() {
  if (settings.notifMealReminders.get()) return;
  try {
    if (localStorage.getItem(TIP_SHOWN) === '1') return;
    localStorage.setItem(TIP_SHOWN, '1');
  } catch {
    // Without storage the tip comes back another time.
  }
  showInfo(translate('diary.day_complete.meal_reminders_hint'));
}

/**
 * Closes the day. If meals are empty and unmarked, the person is asked first, and they then count as
 * skipped.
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
  await diary.once(async () => {
    // A meal whose mark can't be saved is only asked about again. The day's own mark is saved after theirs.
    for (const { slot } of empty) setMealCompletion(date, slot, true).catch(() => {});
    await setDayCompletion(date, true);
    showSuccess(translate('diary.day_complete.marked_toast'));
    tellOfReminders();
  });
}

/** Takes back the day's mark. The marks of its meals stay. */
export const reopenDay = (diary: Diary) =>
  diary.once(async () => {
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
