/*
 * Deletes an entry, or all entries of a meal, once the person has agreed. Both actions prepare the
 * texts and pass them with the deletion to `ask`, which runs it through `diary.attempt`. The entry
 * or meal and its date come from the target of the menu, so they stay the same while the question
 * is open.
 */
import { confirmDialog, showSuccess } from '@/app/notices';
import { settings } from '@/app/settings';
import { dateLine } from '@/components/ui/day-label';
import { clearMealItems, removeDiaryItem } from '@/day';
import { translate } from '@/i18n';
import type { Diary } from '../diary.svelte';
import { entryName } from '../entry-text';
import type { EntryAction, MealAction } from '../feature';

async function ask(
  diary: Diary,
  question: { title: string; message: string; confirmText: string },
  remove: () => Promise<void>,
) {
  // Only the deletion is inside `attempt`; a refusal ends here without a message.
  if (await confirmDialog({ ...question, dangerous: true })) await diary.attempt(remove);
}

export const entryActions: EntryAction[] = [
  {
    label: 'common.delete',
    icon: 'delete',
    danger: true,
    run({ item, date }, diary) {
      // An entry may have an empty name, and the question needs something to call it.
      const name = entryName(item, translate) || translate('diary.confirm.remove_fallback');
      const question = {
        title: translate('diary.confirm.remove_item', { name }),
        message: translate('diary.confirm.remove_item_msg'),
        confirmText: translate('diary.water.remove'),
      };
      void ask(diary, question, async () => {
        await removeDiaryItem(item.uuid, date);
        // This is reached only if the deletion succeeded, since a rejection skips it.
        showSuccess(translate('diary.toast.item_removed'));
      });
    },
  },
];

export const mealActions: MealAction[] = [
  {
    label: 'diary.menu.clear',
    icon: 'delete_sweep',
    danger: true,
    // An empty meal has nothing to clear, so the action isn't offered.
    fits: ({ meal }) => !!meal.entries.length,
    run({ meal, date }, diary) {
      const question = {
        title: translate('diary.confirm.clear_all_meal', { meal: meal.name }),
        message: translate('diary.confirm.clear_all_meal_msg', {
          date: dateLine(date, settings.dateFormat.get()),
        }),
        confirmText: translate('kivo.clear_confirm_ok'),
      };
      void ask(diary, question, async () => {
        const count = await clearMealItems(meal.slot, date);
        // A count of 0 means that nothing was cleared, so no success is reported.
        if (count) showSuccess(translate('diary.toast.cleared', { count, meal: meal.name }));
      });
    },
  },
];
