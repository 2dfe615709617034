/**
 * Words by which a meal gets its icon, because people name their meals themselves. The first row
 * that matches counts.
 */
const ICONS: [words: RegExp, icon: string][] = [
  [/breakfast|morning|brunch|frühstück|desayuno|petit.déjeuner|завтрак/, 'free_breakfast'],
  [/lunch|noon|midday|mittag|almuerzo|comida|déjeuner|обед/, 'lunch_dining'],
  [/dinner|supper|evening|abend|cena|dîner|ужин/, 'dinner_dining'],
  [/snack|bite|treat|imbiss|merienda|tentempié|goûter|collation|перекус/, 'cookie'],
  [/drink|smoothie|shake|getränk|bebida|boisson|напит/, 'local_cafe'],
];

export function mealIcon(meal: string | null | undefined): string {
  const name = (meal ?? '').toLowerCase();
  return ICONS.find(([words]) => words.test(name))?.[1] ?? 'restaurant';
}
