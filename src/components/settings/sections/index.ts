import { NUTRIMENTS } from '@/domain/nutrients';
import type { Load, Section, Text } from '../section';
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
 * Every section of the settings, in the order of the list. The list, its search, the links and the
 * cards of the first days read this table: another section is one more row.
 */
export const SECTIONS: readonly Section[] = [
  {
    id: 'profile',
    title: 'profile.title',
    icon: 'person',
    words: `profile, my profile, account, name, nickname, birthday, dob, gender, sex, avatar, log out,
      logout, sign out, password, change password, biometric, fingerprint, face unlock, face id`,
    load: () => import('@/components/account/ProfilePage.svelte'),
    names: [],
  },
  {
    id: 'appearance',
    title: 'settings.appearance.section',
    icon: 'contrast',
    group: 'settings_main.group_display',
    words: `appearance, theme, dark, light, accent, color, navigation, sidebar, persistent, start page,
      animations, celebrations, reduce motion, banner, page banner, force mobile, mobile layout,
      mobile view, phone layout, narrow layout`,
    groups: appearance,
  },
  {
    id: 'regional',
    title: 'settings.regional.section',
    icon: 'language',
    group: 'settings_main.group_display',
    words: `regional, language, translation, date format, time format, locale, date, time, 12h, 24h,
      units, energy unit, weight unit, height, circumference, distance, temperature, imperial, metric`,
    groups: regional,
  },
  {
    id: 'diary',
    title: 'settings.diary.section',
    icon: 'book',
    group: 'settings_main.group_display',
    words: `diary, brands, timestamps, thumbnails, nutrients, nutrition units, macros, macro summary,
      prompt quantity, portion size, nutrition bar, goals progress, meal names, meals, activity,
      activity section, exercise, activity template, workout template, template, compendium, met,
      fasting, fast, intermittent fasting, if, 16:8, omad, time restricted, unit metadata,
      unit conversion, unit conversions, nutrition basis, basis, serving units, serving sizes, density,
      g/ml, slice, bottle, cookie, milliliter, milliliters, mass, volume, oil, honey, warn, daily notes,
      notes, quick calories, quick cal, bolt, adjust calorie, calorie adjustment, earn back,
      wearable activity, activity policy, widget, widgets, rail, right rail, right column, desktop rail,
      desktop widgets, day summary widget, water widget, weight widget, measurements widget,
      activity impact, day notes, mark complete, completion, meal completion, close day, close today,
      adherence, default field, cursor, focus, number of servings, serving size`,
    groups: diary,
  },
  {
    id: 'water',
    title: 'settings.water.section',
    icon: 'water_drop',
    group: 'settings_main.group_display',
    words: 'water, display unit, daily goal, containers, bottle, cup, glass',
    groups: water,
  },
  {
    id: 'foods',
    title: 'settings.foods.section',
    icon: 'restaurant',
    group: 'settings_main.group_display',
    words: `foods, thumbnails, category, notes, yesterday meals, sort order, sort, barcode, scan, beep,
      flashlight, crop photos, search all, all sources, merged search, default source, default search,
      my foods, off, usda, mealie`,
    groups: foods,
  },
  {
    id: 'goals',
    title: 'settings.goals.section',
    icon: 'flag',
    group: 'Data & Tracking',
    words: `goals, calorie goal, dynamic calorie, adaptive, adaptive tdee, adaptive calorie, tdee,
      energy expenditure, burn, calories out, factor, lose, gain, maintain, activity, exercise,
      weight trend, macrofactor, learn, fixed`,
    groups: [
      {
        rows: [
          {
            load: () => import('../special/GoalMode.svelte'),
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
    group: 'Data & Tracking',
    words: `body stats, body, weight, measurements, stats, body fat, body water, hydration, muscle,
      bone`,
    groups: [
      {
        rows: [
          {
            load: () => import('../special/BodyMeasurements.svelte'),
            names: ['Neck', 'Waist', 'Hips', 'Chest', 'Thighs', 'Biceps', 'Calves'],
          },
        ],
      },
    ],
  },
  {
    id: 'statistics',
    title: 'settings.statistics.section',
    icon: 'bar_chart',
    group: 'Data & Tracking',
    words: 'statistics, chart, y-axis, average, goal line, trend, stats',
    groups: statistics,
  },
  {
    id: 'nutrients',
    title: 'settings.nutrients.section',
    icon: 'science',
    group: 'Data & Tracking',
    words: 'nutrients, nutriments, custom nutrients, vitamins, minerals',
    groups: [
      {
        title: 'Visible Nutrients',
        intro:
          "Drag to reorder. Toggle off any nutrient you don't want shown in the diary and food editor.",
        rows: [
          {
            load: () => import('../special/Nutrients.svelte'),
            names: NUTRIMENTS.map(({ label }) => label as Text),
          },
        ],
      },
      {
        title: 'settings_stats.custom_nutrients',
        intro: 'Track nutrients not covered by the built-in list (e.g. Omega-3).',
        rows: [
          {
            load: () => import('../special/CustomNutrients.svelte'),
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
    group: 'Data & Tracking',
    words: 'categories, food categories, tags, labels',
    groups: [{ rows: [{ load: () => import('../special/Categories.svelte'), names: [] }] }],
  },
  {
    id: 'customUnits',
    title: 'settings_stats.custom_units',
    icon: 'straighten',
    group: 'Data & Tracking',
    words: 'units, custom units, unit dropdown, shot, scoop, stick, add unit',
    groups: [{ rows: [{ load: () => import('../special/CustomUnits.svelte'), names: [] }] }],
  },
  {
    id: 'connectedServices',
    title: 'settings.connected_services.section',
    icon: 'link',
    group: 'settings_integrations.group',
    words: `food sources, connected services, usda, open food facts, mealie, panvelo, recipe, recipes, pull,
      import, import all, bulk import, bulk, pantry, import pantry, read:recipes, read:pantry,
      search language, country, api key, credentials, username, password, bearer, token`,
    groups: services,
  },
  {
    id: 'ai',
    title: 'settings.ai.section',
    icon: 'smart_toy',
    group: 'settings_integrations.group',
    words: `ai, kivo, assistant, provider, model, custom model, model id, api key,
      artificial intelligence, chat, smart log, voice, quick log, goal insights, claude, openai, gemini,
      sonnet, opus, haiku, fable, gpt, gpt-6, luna, sol, terra, gemini 3, flash, flash lite, pro preview,
      ollama, lm studio, deepseek, groq, openai compatible, oai-compat, base url`,
    groups: assistant,
  },
  {
    id: 'wellness',
    title: 'settings.wellness.section',
    icon: 'favorite',
    group: 'settings_integrations.group',
    words: `wellness, activity tracking, fitbit, withings, garmin, health connect, steps, sleep, heart rate,
      hrv, spo2, sync mode, sync range, connect, disconnect, connected devices, fitness tracker,
      body battery, stress, dravick, workout, calories burned, wearable, mirror wellness weight,
      scale weight, body stats weight, weight mirror`,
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
    group: 'Zelvora',
    words: `support, donate, donation, sponsor, github sponsors, ko-fi, kofi, tip, star, report a bug, bug,
      translate, weblate, help`,
    load: () => import('../help/SupportSection.svelte'),
    names: [],
  },
  {
    id: 'about',
    title: 'settings.about.section',
    icon: 'info',
    group: 'Zelvora',
    words: 'about, version, zelvora, license',
    load: () => import('../help/AboutSection.svelte'),
    names: [],
  },
];

/** The components that a section has of its own. */
export const loadsOf = (section: Section): Load[] =>
  section.load
    ? [section.load]
    : section.groups.flatMap(({ rows }) =>
        rows.flatMap((row) => ('load' in row ? [row.load] : [])),
      );

export const findSection = (id: string | undefined) => SECTIONS.find((one) => one.id === id);

/** The network may be gone by the time a section is opened. */
export function fetchParts(): void {
  if (navigator.onLine) for (const load of SECTIONS.flatMap(loadsOf)) void load().catch(() => {});
}
