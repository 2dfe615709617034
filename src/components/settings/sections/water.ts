import type { Group } from '../section';

export const water: readonly Group[] = [
  {
    title: 'Display',
    intro: 'Unit shown for water values and where the water card appears.',
    rows: [
      {
        key: 'waterUnit',
        label: 'settings_water.display_unit',
        options: {
          ml: 'Milliliters (ml)',
          oz: 'Fluid ounces (fl oz)',
          L: 'Liters (L)',
          G: 'Gallons (G)',
        },
      },
      { key: 'waterShowInDiary', label: 'settings_water.show_in_diary' },
      { key: 'waterShowInStats', label: 'settings_water.show_in_statistics' },
    ],
  },
  {
    title: 'settings_water.containers_title',
    intro: 'Quick-add buttons shown in the Diary for logging water intake.',
    rows: [
      {
        load: () => import('../special/WaterContainers.svelte'),
        names: ['settings_water.containers_title', 'settings_water.add_container'],
      },
    ],
  },
];
