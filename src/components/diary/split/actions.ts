/*
 * Splits a recipe entry into its ingredients and reports an error if the split yields nothing.
 */
import { showError, showSuccess } from '@/app/notices';
import { splitRecipeItem } from '@/day';
import { translate } from '@/i18n';
import type { EntryAction } from '../feature';

export const entryActions: EntryAction[] = [
  {
    label: 'diary.menu.split',
    icon: 'call_split',
    // An empty `_splitItems` counts as not split. `is_recipe` is enough without `items`, so the
    // split may still find no ingredients.
    fits: ({ item }) => !item._splitItems?.length && !!(item.is_recipe || item.items?.length),
    run: ({ item, date }, diary) =>
      void diary.once(item.uuid, async () => {
        if (await splitRecipeItem(item, date)) showSuccess(translate('diary.toast.split'));
        else showError(translate('diary.errors.no_ingredients'));
      }),
  },
];
