const ICONS: [words: RegExp, icon: string][] = [
  [/breakfast|morning|brunch/, 'free_breakfast'],
  [/lunch|noon|midday/, 'lunch_dining'],
  [/dinner|supper|evening/, 'dinner_dining'],
  [/snack|bite|treat/, 'cookie'],
  [/drink|smoothie|shake/, 'local_cafe'],
];

export function mealIcon(meal: string | null | undefined): string {
  const name = (meal ?? '').toLowerCase();
  return ICONS.find(([words]) => words.test(name))?.[1] ?? 'restaurant';
}
