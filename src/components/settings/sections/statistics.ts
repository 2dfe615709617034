/*
 * Declares how charts are drawn and which categories the statistics cover. The first group is made
 * of plain settings, a choice of chart and several switches, while the second hands its whole
 * content to one component.
 */
import type { Group } from '../section';

export const statistics: readonly Group[] = [
  {
    title: 'settings_stats.chart',
    rows: [
      {
        key: 'statsChartType',
        label: 'settings_stats.default_chart',
        options: { bar: 'settings_stats.chart_bar', line: 'settings_stats.chart_line' },
      },
      {
        key: 'statsYZero',
        label: 'settings_stats.y_zero',
      },
      { key: 'statsAvgLine', label: 'settings_stats.show_average_line' },
      { key: 'statsGoalLine', label: 'settings_stats.show_goal_line' },
      { key: 'statsTrendLine', label: 'settings_stats.show_trend_line' },
      {
        key: 'statsIncludeToday',
        label: 'settings_stats.include_today',
      },
      {
        key: 'statsShowEmptyDays',
        label: 'settings_stats.show_empty_days',
      },
    ],
  },
  {
    title: 'settings.statistics.categories',
    intro: 'settings.statistics.categories_help',
    rows: [
      {
        // The component brings its own rows, so its name is given here with the key that also
        // serves as the title.
        load: () => import('../custom-rows/StatisticsMetrics.svelte'),
        names: ['settings.statistics.categories'],
      },
    ],
  },
];
