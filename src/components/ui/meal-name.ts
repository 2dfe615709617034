import { derived } from 'svelte/store';
import { settings } from '@/app/settings';
import { named, t } from '@/i18n';

/** `$mealName(0)`: "Breakfast" in the language in effect, or what the person calls that meal. */
export const mealName = derived(
  [settings.mealNames, named, t],
  ([names, $named, $t]) =>
    (slot: number): string => {
      const name = names?.[slot];
      return name ? $named('meals', name) : $t('diary.meal_of_number', { n: slot + 1 });
    },
);
