import type { ChartConfiguration, ChartDataset } from 'chart.js';
import type { DateKey } from '@/domain/records';
import { trendLine, type StatsGoal, type StatsPoint, type StatsSummary } from '@/domain/series';
import type { StatsMetric } from '@/domain/statistics-metrics';
import type { Say } from '@/domain/text-key';
import { numberText } from '@/i18n/digits';

export interface ChartInput {
  metric: StatsMetric;
  unit: string;
  series: readonly StatsPoint[];
  summary: StatsSummary | null;
  goal: StatsGoal | null;
  /** The days marked as complete. */
  completed: ReadonlySet<DateKey>;
  type: 'bar' | 'line';
  showsEmpty: boolean;
  fromZero: boolean;
  lines: { average: boolean; goal: boolean; trend: boolean };
  /**
   * Whether the goal depends on the energy that was burned. Then only its fixed part can be drawn
   * as a line.
   */
  isBase: boolean;
}
/** The colours of the chart's parts. */
export type Colours = Record<
  'series' | 'area' | 'average' | 'goal' | 'trend' | 'mark' | 'grid' | 'text',
  string
>;

/** The texts of the chart, in the person's language. */
export interface Words {
  say: Say;
  unit: string;
  dayOf: (date: DateKey) => string;
}

type Values = (number | null)[];
type Drawn = 'bar' | 'line';

const line = (
  label: string,
  data: Values,
  borderColor: string,
  borderWidth: number,
  borderDash: number[],
): ChartDataset<Drawn, Values> => ({
  type: 'line',
  label,
  data,
  borderColor,
  backgroundColor: borderColor,
  borderWidth,
  borderDash,
  pointRadius: 0,
  pointStyle: 'line',
  spanGaps: true,
});

const number = (value: number) => numberText(value, 3);

export const shownPoints = ({ series, showsEmpty }: Pick<ChartInput, 'series' | 'showsEmpty'>) =>
  showsEmpty ? [...series] : series.filter(({ val }) => val !== null);

/** Returns everything that the chart draws, as plain data. */
export function chartConfig(
  input: ChartInput,
  colours: Colours,
  { say, unit, dayOf }: Words,
): ChartConfiguration<Drawn, Values> {
  const { metric, summary, goal, type, lines } = input;
  const points = shownPoints(input);
  const flat = (value: number) => points.map(() => value);
  const trend = lines.trend ? trendLine(points) : null;
  const dots = points.length > 60 ? 0 : 3;
  const main: ChartDataset<Drawn, Values> =
    type === 'bar'
      ? {
          type,
          label: say(metric.label),
          data: points.map(({ val }) => val),
          backgroundColor: colours.series,
          borderRadius: 3,
          pointStyle: 'rect',
          maxBarThickness: 48,
        }
      : {
          type,
          label: say(metric.label),
          data: points.map(({ val }) => val),
          borderColor: colours.series,
          backgroundColor: colours.area,
          borderWidth: 2.5,
          fill: true,
          tension: 0.35,
          spanGaps: true,
          pointRadius: dots,
          pointHoverRadius: 5,
          pointBackgroundColor: colours.series,
        };
  const datasets = [
    main,
    ...(lines.average && summary
      ? [
          line(
            say('statistics_page.summary.average'),
            flat(summary.avg),
            colours.average,
            1.5,
            [6, 4],
          ),
        ]
      : []),
    ...(lines.goal && goal
      ? [
          line(
            say(input.isBase ? 'statistics_page.chart.base_goal' : 'fasting.goal'),
            flat(goal.value),
            colours.goal,
            1.5,
            [4, 4],
          ),
        ]
      : []),
    ...(trend ? [line(say('statistics_page.chart.trend'), trend, colours.trend, 2, [2, 3])] : []),
  ];
  // The axis of a sum begins at 0, but that of a weight doesn't.
  const isLevel = !metric.grows;
  const hasMore = datasets.length > 1;
  return {
    type,
    data: {
      labels: points.map(({ date }) => dayOf(date)),
      datasets,
    },
    options: {
      maintainAspectRatio: false,
      animation: { duration: 250 },
      interaction: { mode: 'index', axis: 'x', intersect: false },
      // This leaves room for the button above, and for the marks of complete days below.
      layout: { padding: { top: 20, bottom: input.completed.size && !hasMore ? 12 : 0 } },
      scales: {
        x: {
          // The lines stand at the dates, and not between them.
          grid: { color: colours.grid, offset: false },
          ticks: { color: colours.text, maxTicksLimit: 8, maxRotation: 0 },
        },
        y: {
          grid: { color: colours.grid },
          ticks: { color: colours.text, callback: (value) => number(Number(value)) },
          beginAtZero: input.fromZero && !isLevel,
          // Without this the lowest day would have no bar.
          grace: isLevel ? '10%' : 0,
          ...(isLevel && goal && { suggestedMin: goal.value, suggestedMax: goal.value }),
        },
      },
      plugins: {
        legend: {
          display: hasMore,
          position: 'bottom',
          labels: { color: colours.text, usePointStyle: true, pointStyleWidth: 20, boxHeight: 6 },
        },
        tooltip: {
          displayColors: hasMore,
          callbacks: {
            label: ({ dataset, parsed: { y } }) =>
              y === null ? '' : `${dataset.label}: ${number(y)} ${unit}`.trim(),
          },
        },
      },
    },
  };
}
