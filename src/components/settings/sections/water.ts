/*
 * Declares how amounts of water are shown and where they appear, followed by the containers, which
 * a component of its own manages.
 */
import type { Group } from '../section';

export const water: readonly Group[] = [
  {
    title: 'settings_water.display',
    rows: [
      {
        key: 'waterUnit',
        label: 'settings_water.display_unit',
        options: {
          ml: 'settings_water.ml',
          oz: 'settings_water.fl_oz',
          L: 'settings_water.liters',
          G: 'settings_water.gallons',
        },
      },
      { key: 'waterShowInDiary', label: 'settings_water.show_in_diary' },
      { key: 'waterShowInStats', label: 'settings_water.show_in_statistics' },
    ],
  },
  {
    title: 'settings_water.containers_title',
    rows: [
      {
        // Both names belong to texts inside the component, which this table can't see.
        load: () => import('../custom-rows/WaterContainers.svelte'),
        names: ['settings_water.containers_title', 'settings_water.add_container'],
      },
    ],
  },
];
