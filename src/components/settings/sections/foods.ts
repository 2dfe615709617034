/*
 * Declares the rows for the food lists and the barcode scanner as plain data: what is shown of a
 * food, where foods come from by default, how lists are sorted and how scanning behaves. A row
 * with `options` offers a choice between values. `when` conditions take away a whole row or a
 * single option, judged by the facts that the reader of the table passes in.
 */
import type { Group } from '../section';

/**
 * Shared by the three sort rows, so foods, meals and recipes offer the same orders under the same
 * values.
 */
const order = {
  recent: 'settings_foods_picker.opt_recent',
  most: 'settings_foods_picker.opt_most',
  alpha: 'settings_foods_picker.opt_alpha',
} as const;

/**
 * The sources `off`, `usda` and `mealie` depend on the switches of their services. With all three
 * off, `all` and `local` remain.
 */
export const foods: readonly Group[] = [
  {
    title: 'settings_foods_picker.rows',
    rows: [
      { key: 'foodsShowThumbnails', label: 'settings_foods_picker.show_thumbnails' },
      { key: 'foodsShowCategories', label: 'settings_foods_picker.show_categories' },
      { key: 'foodsShowLabels', label: 'settings_foods_picker.show_category_labels' },
      { key: 'foodsShowNotes', label: 'settings_foods_picker.show_notes' },
      {
        key: 'foodsShowYesterdayMeals',
        label: 'settings_foods_picker.show_yesterday',
      },
    ],
  },
  {
    title: 'settings_foods_picker.sort_and_source',
    rows: [
      {
        key: 'foodsDefaultSource',
        label: 'settings_foods_picker.default_source',
        otherwise: 'local',
        options: {
          all: 'foods.sources.all',
          local: 'foods.sources.local',
          off: { label: 'OFF', when: ({ settings }) => settings.offEnabled },
          usda: { label: 'USDA', when: ({ settings }) => settings.usdaEnabled },
          mealie: { label: 'foods.sources.mealie', when: ({ settings }) => settings.mealieEnabled },
        },
      },
      {
        key: 'foodsSort',
        label: 'settings_foods_picker.foods_sort',
        options: order,
      },
      {
        key: 'mealsSort',
        label: 'settings_foods_picker.meals_sort',
        options: order,
      },
      {
        key: 'recipesSort',
        label: 'settings_scanner.recipes_sort',
        options: order,
      },
    ],
  },
  {
    title: 'settings_scanner.section',
    rows: [
      { key: 'barcodeBeep', label: 'settings_scanner.beep_on_scan' },
      {
        key: 'barcodeFlashlight',
        label: 'settings_scanner.use_flashlight',
        // This row is left out when the app runs the `web` way.
        when: ({ way }) => way !== 'web',
      },
      { key: 'cropPhotos', label: 'settings_scanner.crop_photos' },
    ],
  },
];
