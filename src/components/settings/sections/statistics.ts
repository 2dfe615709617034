import type { Group } from '../section';

export const statistics: readonly Group[] = [
  {
    title: 'Chart Options',
    intro: 'Default chart type and overlays applied across the Statistics page.',
    rows: [
      {
        key: 'statsChartType',
        label: 'settings_stats.default_chart',
        options: { bar: 'Bar', line: 'Line' },
      },
      {
        key: 'statsYZero',
        label: 'Lock Y-Axis To Zero',
        detail:
          'Body stats (weight, HRV, RHR, etc.) always auto-fit. This toggle applies to nutrient and counted-metric charts.',
      },
      { key: 'statsAvgLine', label: 'settings_stats.show_average_line' },
      { key: 'statsGoalLine', label: 'settings_stats.show_goal_line' },
      { key: 'statsTrendLine', label: 'settings_stats.show_trend_line' },
      {
        key: 'statsIncludeToday',
        label: 'settings_stats.include_today',
        detail:
          'For cumulative metrics (calories, water, steps, etc.) today is partial until the day ends. Off by default — the chart looks cleaner. Statistics page also has an inline toggle for one-off overrides.',
      },
      {
        key: 'statsShowEmptyDays',
        label: 'settings_stats.show_empty_days',
        detail:
          "Keep every date in the chart's range visible even when nothing was logged that day. Lets gaps in logging show up rather than collapsing into a denser chart that hides them. Applies to both bar and line charts.",
      },
    ],
  },
  {
    title: 'settings.statistics.categories',
    intro: 'settings.statistics.categories_help',
    rows: [
      {
        load: () => import('../special/StatisticsMetrics.svelte'),
        names: ['settings.statistics.categories'],
      },
    ],
  },
];
