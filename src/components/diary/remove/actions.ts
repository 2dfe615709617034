import { confirmDialog, showSuccess } from '@/app/notices';
import { removeDiaryItem } from '@/day';
import type { DateKey, DiaryItem } from '@/domain/records';
import { translate } from '@/i18n';
import type { Diary } from '../diary.svelte';
import type { EntryAction } from '../feature';

async function remove(diary: Diary, item: DiaryItem, date: DateKey) {
  const name = item.name || translate('diary.confirm.remove_fallback');
  const agreed = await confirmDialog({
    title: translate('diary.confirm.remove_item', { name }),
    message: 'This will remove it from your diary.',
    confirmText: 'Remove',
    dangerous: true,
  });
  if (!agreed) return;
  await diary.attempt(async () => {
    await removeDiaryItem(item.uuid, date);
    showSuccess(translate('diary.toast.item_removed'));
  });
}

export const entryActions: EntryAction[] = [
  {
    label: translate('common.delete'),
    icon: 'delete',
    danger: true,
    run: ({ item, date }, diary) => void remove(diary, item, date),
  },
];
