import { get } from 'svelte/store';
import { settings, settingTable } from '@/app/settings';
import type { Situation } from '@/domain/assistant/prompt';
import type { WaterContainer } from '@/domain/records';
import { foldSearchText } from '@/domain/search';
import { resolveMealSlot } from '@/domain/smart-log/meal-word';
import { unitOfWord } from '@/domain/unit-words';
import { UNIT_GROUPS } from '@/domain/units';
import { pintIn } from '@/domain/usual-units';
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

/** The millilitres in a pint where the person lives. */
export const pint = () => pintIn(navigator.language ?? '');

const UNITS = UNIT_GROUPS.flatMap(({ units }) =>
  units.flatMap(({ abbr, full }) => [abbr, full].map((english) => ({ abbr, english }))),
);
/** One, two and five of something have different names in Russian. */
const COUNTS = [1, 2, 5];

/**
 * Returns the app's unit for a word, because a model may leave it in the person's language:
 * "Scheiben" are `slice`. Any other word stays as it is.
 */
export function unitMeant(word: string): string {
  const said = foldSearchText(word).trim();
  const known = unitOfWord(said);
  if (known) return known;
  if (!said || UNITS.some(({ english }) => english === said)) return word;
  const names = COUNTS.flatMap((count) =>
    UNITS.map(({ abbr, english }) => ({
      abbr,
      english,
      name: get(named)('units', english, count),
    })),
  )
    .filter(({ english, name }) => name !== english)
    .map(({ abbr, name }) => ({ abbr, name: foldSearchText(name) }));
  const found =
    names.find(({ name }) => name === said) ??
    // A whole word may have another ending, but "л" for litres isn't the start of "лоток", a tray.
    names.find(({ name }) => name.length > 3 && said.startsWith(name));
  return found?.abbr ?? word;
}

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
  'Food Sources': 'settings.connected_services.section',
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
