/*
 * Starts the mode for choosing several entries, with the tapped one chosen already.
 */
import type { EntryAction } from '../feature';
import { Selection } from './selection.svelte';

export const entryActions: EntryAction[] = [
  {
    label: 'foods.menu.select_multiple',
    icon: 'checklist',
    run({ item, date }, diary) {
      diary.mode = new Selection(diary, date, item);
    },
  },
];
