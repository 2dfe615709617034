import type { Group } from '../section';

const order = {
  recent: 'settings_foods_picker.opt_recent',
  most: 'settings_foods_picker.opt_most',
  alpha: 'settings_foods_picker.opt_alpha',
} as const;

export const foods: readonly Group[] = [
  {
    title: 'Food Row Display',
    intro: 'Fields shown on each row in the Foods, Meals, and Recipes tabs.',
    rows: [
      { key: 'foodsShowThumbnails', label: 'settings_foods_picker.show_thumbnails' },
      { key: 'foodsShowCategories', label: 'settings_foods_picker.show_categories' },
      { key: 'foodsShowLabels', label: 'settings_foods_picker.show_category_labels' },
      { key: 'foodsShowNotes', label: 'settings_foods_picker.show_notes' },
      {
        key: 'foodsShowYesterdayMeals',
        label: "Show Yesterday's Meals",
        detail:
          "Pin yesterday's meals as quick-add cards in the Meals tab. Tap the info icon to see what's in each one.",
      },
    ],
  },
  {
    title: 'Sort & Source',
    intro: 'Default source when searching, and ordering on each list.',
    rows: [
      {
        key: 'foodsDefaultSource',
        label: 'settings_foods_picker.default_source',
        options: {
          all: 'foods.sources.all',
          local: 'foods.sources.local',
          off: { label: 'OFF', when: ({ settings }) => settings.offEnabled },
          usda: { label: 'USDA', when: ({ settings }) => settings.usdaEnabled },
          mealie: { label: 'Mealie', when: ({ settings }) => settings.mealieEnabled },
        },
      },
      {
        key: 'foodsSort',
        label: 'settings_foods_picker.foods_sort',
        detail:
          'How items are ordered in the Foods tab. Favorites are always pinned at the top regardless of sort.',
        options: order,
      },
      {
        key: 'mealsSort',
        label: 'settings_foods_picker.meals_sort',
        detail: 'How items are ordered in the Meals tab.',
        options: order,
      },
      {
        key: 'recipesSort',
        label: 'settings_scanner.recipes_sort',
        detail: 'How items are ordered in the Recipes tab.',
        options: order,
      },
    ],
  },
  {
    title: 'Camera & Scanning',
    intro: 'Barcode scanner audio, flashlight, and photo crop preferences.',
    rows: [
      { key: 'barcodeBeep', label: 'settings_scanner.beep_on_scan' },
      {
        key: 'barcodeFlashlight',
        label: 'settings_scanner.use_flashlight',
        when: ({ way }) => way !== 'web',
      },
      { key: 'cropPhotos', label: 'settings_scanner.crop_photos' },
    ],
  },
];
