import type { Group } from '../section';

export const appearance: readonly Group[] = [
  {
    title: 'Theme & Color',
    intro: 'System theme and accent palette used across the app.',
    rows: [
      {
        key: 'appearance',
        label: 'settings.appearance.theme',
        options: { system: 'System Default', dark: 'Dark', light: 'Light' },
      },
      {
        load: () => import('../special/AccentColour.svelte'),
        names: ['settings.appearance.accent_color'],
      },
    ],
  },
  {
    title: 'Navigation',
    intro: 'How you get around the app and where you land on open.',
    rows: [
      {
        key: 'navStyle',
        label: 'settings.appearance.navigation_style',
        options: { bottom: 'Bottom tab bar', sidebar: 'Side panel', both: 'Both' },
      },
      {
        key: 'sidebarPersistent',
        label: 'settings_main.persistent_sidebar',
        when: ({ settings, width }) => settings.navStyle !== 'bottom' && width >= 768,
      },
      {
        key: 'startPage',
        label: 'settings_main.start_page',
        options: {
          '/': 'Diary',
          '/foods': 'Foods',
          '/statistics': 'Statistics',
          '/wellness': 'Wellness',
          '/goals': 'Goals',
          '/settings': 'Settings',
        },
      },
      {
        key: 'forceMobileLayout',
        label: 'Force Mobile Layout',
        detail:
          'For users who prefer the compact phone-style layout on large screens. When on, the large-screen breakpoints (Diary right rail, Settings two-pane, week strip) are all disabled at every viewport width, and drag-to-copy meals is turned off. Keep this off to use the full large-screen experience.',
      },
    ],
  },
  {
    title: 'Motion & Chrome',
    intro: 'Animation intensity and top-of-page banner treatment.',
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
        when: ({ settings }) => settings.bannerStyle === 'animated',
      },
    ],
  },
];
