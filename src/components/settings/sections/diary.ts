/*
 * Describes the diary's settings as cards of rows. Most rows are switches that are always shown.
 * In the cards for quick calories, activity and fasting, the first switch decides whether the rest
 * appears, and a later switch can reveal one more row. Conditions look at stored settings, not at
 * whether another row is visible, so a row further down the chain has to ask for each switch above
 * it.
 */
import { readsHealthData } from '@/platform/health-connect';
import type { Condition, Group } from '../section';

/**
 * The assistant's row for activity estimates reads the same setting, so this switch has an effect
 * outside the diary's cards, too.
 */
const logsActivity: Condition = ({ settings }) => settings.diaryShowActivity;
const fasts: Condition = ({ settings }) => settings.fastingEnabled;

export const diary: readonly Group[] = [
  {
    title: 'settings_diary.food_rows',
    rows: [
      { key: 'diaryShowBrands', label: 'settings_diary.show_brand' },
      { key: 'diaryShowTimestamps', label: 'settings_diary.show_timestamps' },
      { key: 'diaryShowThumbnails', label: 'settings_diary.show_thumbnails' },
      { key: 'diaryShowAllNutrients', label: 'settings_diary.show_all_nutrients' },
      { key: 'diaryShowNutritionUnits', label: 'settings_diary.show_units' },
      { key: 'diaryShowPortionSize', label: 'settings_diary.show_portion' },
    ],
  },
  {
    title: 'settings_diary.meal_cards',
    rows: [
      { key: 'diaryShowMacroSummary', label: 'settings_diary.show_macro_summary' },
      { key: 'diaryPromptQuantity', label: 'settings_diary.ask_quantity' },
      {
        key: 'diaryDefaultField',
        label: 'settings_diary.default_field',
        options: {
          servings: 'settings_diary.opt_num_servings',
          portion: 'settings_diary.opt_serving_size',
        },
      },
      { key: 'diaryShowNutritionBar', label: 'settings_diary.show_progress_bar' },
      { key: 'diaryShowNotes', label: 'settings_diary.show_daily_notes' },
      { key: 'diaryShowCompletion', label: 'settings_diary.show_completion' },
    ],
  },
  {
    title: 'settings_diary.nutrition_units',
    rows: [
      { key: 'showUnitMetadata', label: 'settings_diary.unit_metadata' },
      { key: 'warnUnitMismatch', label: 'settings_diary.warn_conversions' },
    ],
  },
  {
    title: 'settings_diary.rail',
    rows: [
      {
        key: 'diaryRailShowSummary',
        label: 'settings_diary.rail_summary',
      },
      { key: 'diaryRailShowWater', label: 'diary_deep.water' },
      {
        key: 'diaryRailShowBodyStats',
        label: 'settings_diary.rail_body_stats',
      },
      {
        key: 'diaryRailShowActivity',
        label: 'settings_diary.rail_activity',
      },
      {
        key: 'diaryRailShowNotes',
        label: 'settings_diary.rail_notes',
      },
    ],
  },
  {
    title: 'settings_diary.quick_calories',
    rows: [
      { key: 'showQuickCalories', label: 'settings_diary.show_quick_cals' },
      {
        key: 'quickCaloriesDisplay',
        label: 'settings_diary.quick_cals_display',
        options: { summed: 'settings_diary.opt_summed', separate: 'settings_diary.opt_separate' },
        // The choice matters only while quick calories are shown. Hiding the row leaves the stored
        // value as it is.
        when: ({ settings }) => settings.showQuickCalories,
      },
    ],
  },
  {
    title: 'settings_diary.activity_section',
    rows: [
      { key: 'diaryShowActivity', label: 'settings_diary.show_activity' },
      {
        key: 'calorieAdjustFromActivity',
        label: 'settings_diary.adjust_calorie_goal',
        when: logsActivity,
      },
      {
        // With both activity switches on, the way 'web' shows this row at once. The way 'phone
        // alone' also needs healthConnectEnabled and a true answer from readsHealthData(), which
        // is called only after all the other checks have passed.
        load: () => import('../custom-rows/ActivityPolicy.svelte'),
        names: ['settings_diary.activity_policy'],
        // On a phone alone only Health Connect can have measured exercise.
        when: (facts) =>
          logsActivity(facts) &&
          facts.settings.calorieAdjustFromActivity &&
          (facts.way !== 'phone alone' ||
            (facts.settings.healthConnectEnabled && readsHealthData())),
      },
    ],
  },
  {
    title: 'settings_diary.fasting',
    rows: [
      { key: 'fastingEnabled', label: 'settings_diary.show_fasting' },
      {
        load: () => import('../custom-rows/FastingGoal.svelte'),
        names: ['settings_diary.default_fast_goal'],
        when: fasts,
      },
      { key: 'fastingNotifyOnGoal', label: 'settings_diary.notify_goal', when: fasts },
      {
        key: 'fastingScheduleEnabled',
        label: 'settings_diary.recurring_schedule',
        when: fasts,
      },
      {
        // One component draws several settings, so each has its key here. Otherwise the search
        // could not find them by name.
        load: () => import('../custom-rows/FastingSchedule.svelte'),
        names: [
          'settings_diary.start_time',
          'settings_diary.repeat_on',
          'settings_diary.schedule_goal',
        ],
        // The schedule can still be stored as on after fasting is switched off. With
        // fastingEnabled false and fastingScheduleEnabled true, the first check keeps this row
        // hidden.
        when: (facts) => fasts(facts) && facts.settings.fastingScheduleEnabled,
      },
    ],
  },
  {
    title: 'settings_diary.meal_names',
    rows: [
      {
        // The key is the same as the card's title, but it isn't superfluous: the search reads the
        // labels and names of rows, not the titles of cards.
        load: () => import('../custom-rows/MealNames.svelte'),
        names: ['settings_diary.meal_names'],
      },
    ],
  },
];
