import { derived } from 'svelte/store';
import { settings } from '@/app/settings';
import { named, t } from '@/i18n';

/**
 * Returns a meal's name: `$mealName(0)` is "Breakfast" in the person's language, or the name that
 * they have chosen.
 */
export const mealName = derived(
  [settings.mealNames, named, t],
  ([names, $named, $t]) =>
    (slot: number): string => {
      const name = names?.[slot];
      return name ? $named('meals', name) : $t('diary.meal_of_number', { n: slot + 1 });
    },
);
