import { get } from 'svelte/store';
import { settings, settingTable } from '@/app/settings';
import type { Situation } from '@/domain/assistant/prompt';
import type { WaterContainer } from '@/domain/records';
import { resolveMealSlot } from '@/domain/smart-log/meal-word';
import { locale, named, translate, type TextKey } from '@/i18n';

const storedMealNames = (): readonly string[] => {
  const names = settings.mealNames.get();
  return names?.length ? names : settingTable.mealNames.fallback;
};

/** The names of the meals as the person reads and says them: ready-made ones in the language in effect. */
export const mealNames = (): readonly string[] =>
  storedMealNames().map((name) => get(named)('meals', name));

/** The place of the meal that a word means, in the person's language or in English. */
export const mealCalled = (word: string | null): number | null =>
  resolveMealSlot(word, mealNames()) ?? resolveMealSlot(word, storedMealNames());

export const waterContainers = (): WaterContainer[] =>
  (settings.waterContainers.get() ?? []).map((container) => ({
    ...container,
    name: get(named)('containers', container.name),
  }));

/** The screen's words that the model's instructions name in English. */
const LABELS = {
  'Add to Diary': 'foods.add_to_diary',
  'Save to Foods': 'kivo.food_card.save',
  'Save & Add to Diary': 'kivo.food_card.save_and_log',
  Foods: 'nav.foods',
  Diary: 'nav.diary',
  Settings: 'nav.settings',
  'My Profile': 'settings.profile_hero.label_fallback',
  'AI Assistant': 'settings.ai.section',
  'Estimate activity calories': 'settings_kivo.labels.activity_estimate',
  'Show activity section': 'settings_diary.show_activity',
  'Show Quick Calories Button': 'settings_diary.show_quick_cals',
} as const satisfies Record<string, TextKey>;

/** The language in effect, by its English name, and what it calls the labels. */
export function languageSaid(): Situation['language'] {
  const code = get(locale);
  const labels = Object.entries(LABELS).map(([label, key]) => [label, translate(key)] as const);
  return {
    name: new Intl.DisplayNames('en', { type: 'language' }).of(code) ?? code,
    labels: code === 'en' ? [] : labels,
  };
}
