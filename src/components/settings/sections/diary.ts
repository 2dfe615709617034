import type { Condition, Group } from '../section';

const logsActivity: Condition = ({ settings }) => settings.diaryShowActivity;
const fasts: Condition = ({ settings }) => settings.fastingEnabled;

export const diary: readonly Group[] = [
  {
    title: 'Food Row Display',
    intro: 'Fields shown beneath each food entry in the diary.',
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
    title: 'Meal Card Layout',
    intro: 'Header, footer, and interaction on each meal card.',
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
    title: 'Nutrition Units',
    intro:
      'Off by default. Turn on if you log Open Food Facts liquids in grams or use custom serving units.',
    rows: [
      { key: 'showUnitMetadata', label: 'settings_diary.unit_metadata' },
      { key: 'warnUnitMismatch', label: 'settings_diary.warn_conversions' },
    ],
  },
  {
    title: 'Rail Widgets',
    intro:
      "Widgets in the right column on wide screens (≥1280px). Hidden widgets don't render at all; they don't take space.",
    rows: [
      {
        key: 'diaryRailShowSummary',
        label: 'Day Summary',
        detail: 'Calorie ring + macro cards.',
      },
      { key: 'diaryRailShowWater', label: 'Water' },
      {
        key: 'diaryRailShowBodyStats',
        label: 'Body Stats',
        detail: 'Weight + measurements in one card.',
      },
      {
        key: 'diaryRailShowActivity',
        label: 'Activity Impact',
        detail: 'Only renders when a wearable is connected.',
      },
      {
        key: 'diaryRailShowNotes',
        label: 'Day Notes',
        detail: 'Puts the notes card in the rail instead of at the bottom of the meal list.',
      },
    ],
  },
  {
    title: 'Quick Calories',
    intro: "One-tap calorie entries when you don't want a full food row.",
    rows: [
      { key: 'showQuickCalories', label: 'settings_diary.show_quick_cals' },
      {
        key: 'quickCaloriesDisplay',
        label: 'settings_diary.quick_cals_display',
        options: { summed: 'settings_diary.opt_summed', separate: 'settings_diary.opt_separate' },
        when: ({ settings }) => settings.showQuickCalories,
      },
    ],
  },
  {
    title: 'Activity Section',
    intro: 'Manual workout logging shown as its own section under meals.',
    rows: [
      { key: 'diaryShowActivity', label: 'settings_diary.show_activity' },
      {
        key: 'calorieAdjustFromActivity',
        label: 'settings_diary.adjust_calorie_goal',
        when: logsActivity,
      },
      {
        load: () => import('../special/ActivityPolicy.svelte'),
        names: ['When Wearable + Manual Entries Both Exist'],
        // On a phone alone nothing else could bring a wearable's figures.
        when: (facts) =>
          logsActivity(facts) &&
          facts.settings.calorieAdjustFromActivity &&
          (facts.way !== 'phone alone' || facts.settings.healthConnectEnabled),
      },
    ],
  },
  {
    title: 'Fasting',
    intro: 'Intermittent fasting section with an optional recurring schedule.',
    rows: [
      { key: 'fastingEnabled', label: 'settings_diary.show_fasting' },
      {
        load: () => import('../special/FastingGoal.svelte'),
        names: ['settings_diary.default_fast_goal'],
        when: fasts,
      },
      { key: 'fastingNotifyOnGoal', label: 'settings_diary.notify_goal', when: fasts },
      {
        key: 'fastingScheduleEnabled',
        label: 'settings_diary.recurring_schedule',
        detail:
          'Auto-start a fast at a fixed time each day. The schedule fires once per scheduled day; manually started fasts still work normally.',
        when: fasts,
      },
      {
        load: () => import('../special/FastingSchedule.svelte'),
        names: [
          'settings_diary.start_time',
          'settings_diary.repeat_on',
          'settings_diary.schedule_goal',
        ],
        when: (facts) => fasts(facts) && facts.settings.fastingScheduleEnabled,
      },
    ],
  },
  {
    title: 'settings_diary.meal_names',
    intro: 'Drag to reorder. Order sets the sequence meals appear in the diary.',
    rows: [
      {
        load: () => import('../special/MealNames.svelte'),
        names: ['settings_diary.meal_names'],
      },
    ],
  },
];
