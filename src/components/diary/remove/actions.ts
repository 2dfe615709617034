import { confirmDialog, showSuccess } from '@/app/notices';
import { clearMealItems, removeDiaryItem } from '@/day';
import { translate } from '@/i18n';
import type { Diary } from '../diary.svelte';
import { itemsText } from '../entry-text';
import type { EntryAction, MealAction } from '../feature';

async function ask(
  diary: Diary,
  question: { title: string; message: string; confirmText: string },
  remove: () => Promise<void>,
) {
  if (await confirmDialog({ ...question, dangerous: true })) await diary.attempt(remove);
}

export const entryActions: EntryAction[] = [
  {
    label: translate('common.delete'),
    icon: 'delete',
    danger: true,
    run({ item, date }, diary) {
      const name = item.name || translate('diary.confirm.remove_fallback');
      const question = {
        title: translate('diary.confirm.remove_item', { name }),
        message: 'This will remove it from your diary.',
        confirmText: 'Remove',
      };
      void ask(diary, question, async () => {
        await removeDiaryItem(item.uuid, date);
        showSuccess(translate('diary.toast.item_removed'));
      });
    },
  },
];

export const mealActions: MealAction[] = [
  {
    label: 'Clear All Items',
    icon: 'delete_sweep',
    danger: true,
    fits: ({ meal }) => !!meal.entries.length,
    run({ meal, date }, diary) {
      const question = {
        title: translate('diary.confirm.clear_all_meal', { meal: meal.name }),
        message: `This will remove every item in this meal from your diary for ${date}. This can't be undone.`,
        confirmText: 'Clear',
      };
      void ask(diary, question, async () => {
        const count = await clearMealItems(meal.slot, date);
        if (count) showSuccess(`Cleared ${itemsText(count)} from ${meal.name}`);
      });
    },
  },
];
