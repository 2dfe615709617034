import { editEntry } from '../entry-taps';
import type { EntryAction } from '../feature';

export const entryActions: EntryAction[] = [
  { label: 'Edit', icon: 'edit', run: ({ item, date }, diary) => editEntry(diary, item, date) },
];
