/*
 * Offers editing in an entry's menu, through the same `editEntry` that a plain tap uses.
 */
import { editEntry } from '../entry-taps';
import type { EntryAction } from '../feature';

export const entryActions: EntryAction[] = [
  {
    label: 'diary.activity.actions.edit',
    icon: 'edit',
    run: ({ item, date }, diary) => editEntry(diary, item, date),
  },
];
