/*
 * Puts the sections of the settings together into one table and loads the components that they
 * need. A section takes one of two forms: a single component behind `load`, or `groups` of rows,
 * in which a row can again have a `load` of its own. `app` and `administration` are spread into
 * the table because they are lists of whole sections, while the other imported tables are the
 * groups of one section. `loadsOf` hides the difference between the two forms, and `fetchSections`
 * runs what it returns for the whole table.
 */
import { BODY_MEASUREMENTS } from '@/domain/body-measurements';
import { NUTRIMENTS } from '@/domain/nutrients';
import type { LoadComponent, Section } from '../section';
import { administration } from './administration';
import { app } from './app';
import { appearance } from './appearance';
import { assistant } from './assistant';
import { diary } from './diary';
import { foods } from './foods';
import { regional } from './regional';
import { services } from './services';
import { statistics } from './statistics';
import { water } from './water';

/**
 * All sections of the settings, in the order of the list. The list, its search, the links and the
 * cards for new users read this table, so a new section is one more row here.
 */
export const SECTIONS: readonly Section[] = [
  {
    id: 'profile',
    title: 'profile.title',
    icon: 'person',
    words: 'settings_search.profile',
    // This section is one component instead of groups of rows. The import sits in a function, so
    // reading the table fetches nothing; the component is requested when the function is called.
    load: () => import('@/components/account/ProfilePage.svelte'),
    names: [],
  },
  {
    id: 'appearance',
    title: 'settings.appearance.section',
    icon: 'contrast',
    group: 'settings_main.group_display',
    words: 'settings_search.appearance',
    groups: appearance,
  },
  {
    id: 'regional',
    title: 'settings.regional.section',
    icon: 'language',
    group: 'settings_main.group_display',
    words: 'settings_search.regional',
    groups: regional,
  },
  {
    id: 'diary',
    title: 'settings.diary.section',
    icon: 'book',
    group: 'settings_main.group_display',
    words: 'settings_search.diary',
    groups: diary,
  },
  {
    id: 'water',
    title: 'settings.water.section',
    icon: 'water_drop',
    group: 'settings_main.group_display',
    words: 'settings_search.water',
    groups: water,
  },
  {
    id: 'foods',
    title: 'settings.foods.section',
    icon: 'restaurant',
    group: 'settings_main.group_display',
    words: 'settings_search.foods',
    groups: foods,
  },
  {
    id: 'goals',
    title: 'settings.goals.section',
    icon: 'flag',
    group: 'settings_main.group_tracking',
    words: 'settings_search.goals',
    groups: [
      {
        rows: [
          {
            // What a component shows can't be read from its row, unlike the `label` of an ordinary
            // setting. `names` therefore states the text keys of the settings inside it and has to
            // be kept in step with the component by hand.
            load: () => import('../custom-rows/GoalMode.svelte'),
            names: ['settings_goals.calorie_goal_mode', 'settings_goals.goal_factor'],
          },
        ],
      },
    ],
  },
  {
    id: 'bodyStats',
    title: 'settings.body_stats.section',
    icon: 'straighten',
    group: 'settings_main.group_tracking',
    words: 'settings_search.body_stats',
    groups: [
      {
        rows: [
          {
            // The names come from the same list that defines the measurements, so a measurement
            // that is added there gets its name here without a change to this row.
            load: () => import('../custom-rows/BodyMeasurements.svelte'),
            names: BODY_MEASUREMENTS.map(({ label }) => label),
          },
        ],
      },
    ],
  },
  {
    id: 'statistics',
    title: 'settings.statistics.section',
    icon: 'bar_chart',
    group: 'settings_main.group_tracking',
    words: 'settings_search.statistics',
    groups: statistics,
  },
  {
    id: 'nutrients',
    title: 'settings.nutrients.section',
    icon: 'science',
    group: 'settings_main.group_tracking',
    words: 'settings_search.nutrients',
    groups: [
      {
        title: 'settings_stats.visible_nutrients',
        rows: [
          {
            // Taken from the list of nutrients for the same reason. This is how a search for a
            // single nutrient such as folate can lead to this section, though its search words
            // don't contain it.
            load: () => import('../custom-rows/Nutrients.svelte'),
            names: NUTRIMENTS.map(({ label }) => label),
          },
        ],
      },
      {
        title: 'settings_stats.custom_nutrients',
        rows: [
          {
            // A second component in the same section, so `loadsOf` returns two functions for it,
            // and both have to run before the section can be shown.
            load: () => import('../custom-rows/CustomNutrients.svelte'),
            names: ['settings_stats.custom_nutrients'],
          },
        ],
      },
    ],
  },
  {
    id: 'categories',
    title: 'settings.categories.section',
    icon: 'category',
    group: 'settings_main.group_tracking',
    words: 'settings_search.categories',
    groups: [{ rows: [{ load: () => import('../custom-rows/Categories.svelte'), names: [] }] }],
  },
  {
    id: 'customUnits',
    title: 'settings_stats.custom_units',
    icon: 'straighten',
    group: 'settings_main.group_tracking',
    words: 'settings_search.custom_units',
    groups: [{ rows: [{ load: () => import('../custom-rows/CustomUnits.svelte'), names: [] }] }],
  },
  {
    id: 'connectedServices',
    title: 'settings.connected_services.section',
    icon: 'link',
    group: 'settings_integrations.group',
    words: 'settings_search.connected_services',
    groups: services,
  },
  {
    id: 'ai',
    title: 'settings.ai.section',
    icon: 'smart_toy',
    group: 'settings_integrations.group',
    words: 'settings_search.ai',
    groups: assistant,
  },
  {
    id: 'wellness',
    title: 'settings.wellness.section',
    icon: 'favorite',
    group: 'settings_integrations.group',
    words: 'settings_search.wellness',
    // With a `load` of its own the section has no groups, so its names stand on the section itself
    // instead of on a row.
    load: () => import('../wellness/WellnessSection.svelte'),
    names: [
      'settings_wellness.common.sync_range',
      'settings_wellness.common.sync_mode',
      'settings_wellness.common.visible_metrics',
      'settings_wellness.common.workout_history',
    ],
  },
  ...app,
  ...administration,
  {
    id: 'support',
    title: 'settings.support.section',
    icon: 'volunteer_activism',
    group: 'settings_main.group_zelvora',
    words: 'settings_search.support',
    load: () => import('../help/SupportSection.svelte'),
    names: [],
  },
  {
    id: 'about',
    title: 'settings.about.section',
    icon: 'info',
    group: 'settings_main.group_zelvora',
    words: 'settings_search.about',
    load: () => import('../help/AboutSection.svelte'),
    names: [],
  },
];

/** Returns the functions that load a section's components. They have to run before it can be shown. */
export const loadsOf = (section: Section): LoadComponent[] =>
  section.load
    ? [section.load]
    : section.groups.flatMap(({ rows }) =>
        rows.flatMap((row) => ('load' in row ? [row.load] : [])),
      );

/**
 * Gives `undefined` for an id that no section has, so callers have to deal with a missing section.
 * If two sections had the same id, the earlier one would be found.
 */
export const findSection = (id: string | undefined) => SECTIONS.find((one) => one.id === id);

/** Loads all sections ahead of time, because the network may be gone when one is opened. */
export function fetchSections(): void {
  // Starts all loads at once and waits for none. A failed load is ignored here, which keeps it
  // from turning up as an unhandled rejection. Sections differ in what they add: the profile gives
  // one function, the nutrients two and the foods none, as their rows are all plain settings.
  if (navigator.onLine) for (const load of SECTIONS.flatMap(loadsOf)) void load().catch(() => {});
}
