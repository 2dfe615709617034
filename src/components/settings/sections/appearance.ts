/*
 * Describes the settings for the look of the app as cards of rows. The shape of a row tells its
 * kind: options make a choice, a key without them makes a switch, and load brings in a component.
 * Conditions read the current settings, so a choice in one row can show or hide another.
 */
import type { Group } from '../section';

/**
 * The keys of options are the values that are stored. Where the type of a setting lists its
 * values, leaving one out here is a type error.
 */
export const appearance: readonly Group[] = [
  {
    title: 'settings_main.theme_and_color',
    rows: [
      {
        key: 'appearance',
        label: 'settings.appearance.theme',
        options: {
          system: 'settings_main.theme_system',
          dark: 'settings_main.theme_dark',
          light: 'settings_main.theme_light',
        },
      },
      {
        load: () => import('../custom-rows/AccentColour.svelte'),
        names: ['settings.appearance.accent_color'],
      },
    ],
  },
  {
    title: 'settings_main.navigation',
    rows: [
      {
        key: 'navStyle',
        label: 'settings.appearance.navigation_style',
        options: {
          bottom: 'settings_main.nav_bottom',
          sidebar: 'settings_main.nav_sidebar',
          both: 'settings_main.nav_both',
        },
      },
      {
        key: 'sidebarPersistent',
        label: 'settings_main.persistent_sidebar',
        // Both 'sidebar' and 'both' count as having a sidebar. The row shows at 768 pixels, but
        // not at 767.
        when: ({ settings, width }) => settings.navStyle !== 'bottom' && width >= 768,
      },
      {
        key: 'startPage',
        label: 'settings_main.start_page',
        options: {
          '/': 'nav.diary',
          '/foods': 'nav.foods',
          '/statistics': 'nav.statistics',
          '/wellness': 'nav.wellness',
          '/goals': 'nav.goals',
          '/settings': 'nav.settings',
        },
      },
      { key: 'forceMobileLayout', label: 'settings_main.force_mobile' },
    ],
  },
  {
    title: 'settings_main.motion',
    rows: [
      { key: 'disableAnimations', label: 'settings_main.reduce_motion' },
      { key: 'goalCelebrations', label: 'settings_main.goal_pulse' },
      {
        key: 'bannerStyle',
        label: 'settings_main.page_banners',
        options: {
          animated: 'settings_main.banner_animated',
          gradient: 'settings_main.banner_gradient',
          off: 'settings_main.banner_off',
        },
      },
      {
        key: 'bannerAnimation',
        label: 'settings_main.anim_style',
        options: {
          shimmer: 'settings_main.anim_shimmer',
          drift: 'settings_main.anim_drift',
          pulse: 'settings_main.anim_pulse',
          aurora: 'settings_main.anim_aurora',
        },
        // This only reads the settings, so nothing here resets bannerAnimation when the banner
        // becomes 'gradient' or 'off'.
        when: ({ settings }) => settings.bannerStyle === 'animated',
      },
    ],
  },
];
