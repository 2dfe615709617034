import { digestDay } from '@/domain/day-digest';
import { datesOfRange, seriesOf, summaryOf, trendLine, weeklyTrend } from '@/domain/series';
import { STATS_METRICS } from '@/domain/statistics-metrics';
import { alternate } from './figure';
import { onPhone, time } from './phone';
import { dayAgo } from './ten-years';

const UNITS = { energyUnit: 'kcal', weightUnit: 'kg', lengthUnit: 'cm', waterUnit: 'ml' } as const;

export const statistics = onPhone(
  {
    what: 'Another metric over ten years in the statistics',
    beside: 'the first look at them',
    atMost: 0.1,
  },
  async ({ ZvApi }) => {
    const read = async () =>
      new Map((await ZvApi.getAllDiary()).map((day) => [day.date, digestDay(day)]));
    const days = await read();
    let next = 0;
    return alternate(
      7,
      () => {
        const metric = STATS_METRICS[next++ % STATS_METRICS.length]!;
        return time(() => {
          const dates = datesOfRange('all', metric, dayAgo(0), [...days.keys()]);
          const series = seriesOf(metric, dates, days, {}, UNITS);
          summaryOf(series);
          weeklyTrend(series);
          trendLine(series);
        });
      },
      () => time(read),
    );
  },
);
