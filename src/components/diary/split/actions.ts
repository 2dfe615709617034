import { showError, showSuccess } from '@/app/notices';
import { splitRecipeItem } from '@/day';
import type { EntryAction } from '../feature';

export const entryActions: EntryAction[] = [
  {
    label: 'Split Recipe',
    icon: 'call_split',
    fits: ({ item }) => !item._splitItems?.length && !!(item.is_recipe || item.items?.length),
    run: ({ item, date }, diary) =>
      void diary.once(async () => {
        if (await splitRecipeItem(item, date)) showSuccess('Recipe split into ingredients');
        else showError("Couldn't split — no ingredients found on this item");
      }),
  },
];
