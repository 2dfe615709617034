import { confirmDialog, showInfo, showSuccess } from '@/app/notices';
import { settings } from '@/app/settings';
import { setDayCompletion, setMealCompletion } from '@/day';
import { translate } from '@/i18n';
import type { Diary } from '../diary.svelte';

const TIP_SHOWN = 'zv:dayCompletionMealTipShown';

/** Once, to whoever might forget a meal before the day ends. */
function tellOfReminders() {
  if (settings.notifMealReminders.get()) return;
  try {
    if (localStorage.getItem(TIP_SHOWN) === '1') return;
    localStorage.setItem(TIP_SHOWN, '1');
  } catch {
    // It is said once more.
  }
  showInfo(translate('diary.day_complete.meal_reminders_hint'));
}

/** The empty meals that nobody has marked count as skipped, once the person has said so. */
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
    // One that fails is asked about again; the day waits for its turn after them.
    for (const { slot } of empty) setMealCompletion(date, slot, true).catch(() => {});
    await setDayCompletion(date, true);
    showSuccess(translate('diary.day_complete.marked_toast'));
    tellOfReminders();
  });
}

/** The meals stay marked. */
export const reopenDay = (diary: Diary) =>
  diary.once(async () => {
    await setDayCompletion(diary.day.date, false);
    showInfo(translate('diary.day_complete.unmarked_toast'));
  });

/** The last meal that is marked closes the day. */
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
