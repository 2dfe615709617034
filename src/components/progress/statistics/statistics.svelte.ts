import { createContext } from 'svelte';
import { fromStore, get } from 'svelte/store';
import { anyWellnessSourceEnabled, settings } from '@/app/settings';
import { statsMetrics } from '@/components/ui/statistics-metrics';
import { ZvApi } from '@/data/api';
import { dayDigests, readDigests } from '@/day';
import type { DayDigest } from '@/domain/day-digest';
import { inStoredOrder } from '@/domain/lists';
import type { Readings } from '@/domain/readings';
import type { DateKey } from '@/domain/records';
import {
  completedOf,
  datesBetween,
  datesOfRange,
  firstReading,
  goalDelta,
  statsGoalOf,
  seriesOf,
  sinceFirstValue,
  summaryOf,
  weeklyTrend,
  withoutToday,
  RANGES,
  type Range,
} from '@/domain/series';
import type { StatsMetric, StatsUnits } from '@/domain/statistics-metrics';
import { today } from '@/platform/today';

const NONE: ReadonlyMap<DateKey, DayDigest> = new Map();

interface Measured {
  from: DateKey;
  to: DateKey;
  readings: Readings;
}

/**
 * The state of the screen: one metric over a range of days. Everything else is computed from what
 * was read.
 */
export class Statistics {
  readonly #today = fromStore(today);
  key = $state('');
  range = $state<Range>('30');
  from = $state<DateKey>('');
  to = $state<DateKey>(get(today));

  get today(): DateKey {
    return this.#today.current;
  }

  readonly #offered = fromStore(statsMetrics);
  readonly #order = fromStore(settings.statsMetricOrder);
  readonly #hidden = fromStore(settings.statsHiddenMetrics);
  readonly metrics = $derived(
    inStoredOrder(this.#offered.current, this.#order.current ?? [], ({ key }) => key).filter(
      ({ key }) => !this.#hidden.current?.includes(key),
    ),
  );
  /** Undefined if the settings hide all metrics. */
  readonly metric = $derived<StatsMetric | undefined>(
    this.metrics.find(({ key }) => key === this.key) ?? this.metrics[0],
  );

  readonly #digests = fromStore(dayDigests);
  readonly #days = $derived(this.#digests.current ?? NONE);
  readonly #wears = fromStore(anyWellnessSourceEnabled);
  #measured = $state.raw<Measured | null>(null);

  #lastDates: DateKey[] = [];
  /** The previous dates stay until both ends of a custom range are chosen. */
  readonly #asked = $derived.by(() => {
    const { metric, range } = this;
    if (!metric) return [];
    const dates =
      range === 'custom'
        ? datesBetween(this.from, this.to)
        : datesOfRange(range, metric, this.today, [...this.#days.keys()], this.#wears.current);
    if (range !== 'custom' || dates.length) this.#lastDates = dates;
    return this.#lastDates;
  });

  readonly #unitStores = {
    energyUnit: fromStore(settings.energyUnit),
    weightUnit: fromStore(settings.weightUnit),
    lengthUnit: fromStore(settings.lengthUnit),
    waterUnit: fromStore(settings.waterUnit),
  };
  readonly #units = $derived<StatsUnits>({
    energyUnit: this.#unitStores.energyUnit.current,
    weightUnit: this.#unitStores.weightUnit.current,
    lengthUnit: this.#unitStores.lengthUnit.current,
    waterUnit: this.#unitStores.waterUnit.current,
  });
  readonly unit = $derived.by(() => {
    const unit = this.metric?.unit ?? '';
    return unit in this.#units ? this.#units[unit as keyof StatsUnits] : unit;
  });

  readonly #withToday = fromStore(settings.statsIncludeToday);
  readonly series = $derived.by(() => {
    const { metric, range, today } = this;
    // As long as the diary wasn't read, it isn't known whether it is empty.
    if (!metric || (metric.logged && !this.#digests.current)) return [];
    const { readings = {} } = this.#measured ?? {};
    const whole = seriesOf(metric, this.#asked, this.#days, readings, this.#units);
    const shown = !this.#withToday.current && metric.grows ? withoutToday(whole, today) : whole;
    return range === 'all' ? sinceFirstValue(shown) : shown;
  });
  /** The dates of the range. All of them begin with the first value. */
  readonly dates = $derived.by(() => {
    const first = this.range === 'all' ? this.series[0]?.date : undefined;
    return first ? this.#asked.filter((date) => date >= first) : this.#asked;
  });
  readonly summary = $derived(summaryOf(this.series));
  readonly #goals = fromStore(settings.goals);
  readonly goal = $derived(
    this.metric ? statsGoalOf(this.metric, this.#goals.current, this.#units) : null,
  );
  readonly delta = $derived(goalDelta(this.summary, this.goal));
  readonly trend = $derived(weeklyTrend(this.series));
  readonly completed = $derived(completedOf(this.dates, this.#days));

  #load = 0;
  isLoading = $state(false);
  hasFailed = $state(false);
  /**
   * Whether the first values were read, or couldn't be. From then on the parts below them keep
   * their place.
   */
  hasBegun = $state(false);

  constructor() {
    $effect(() => {
      if (this.metric) void this.#read(this.metric, ...this.#measuredDates);
    });
  }

  /** The first and last day whose readings are shown. */
  readonly #measuredDates = $derived.by<[from?: DateKey, to?: DateKey]>(() => {
    const dates = this.#asked;
    const first = firstReading(this.today);
    return [this.range === 'all' ? dates.find((date) => date >= first) : dates[0], dates.at(-1)];
  });
  readonly retry = () => void this.#read(this.metric!, ...this.#measuredDates, true);

  /**
   * Reads what isn't known yet. If several reads overlap, only the latest one ends the waiting,
   * whether it worked or not.
   */
  async #read(metric: StatsMetric, from?: DateKey, to?: DateKey, again = false) {
    const load = ++this.#load;
    const { current: known } = this.#digests;
    const isMeasured =
      !metric.reading ||
      !this.#wears.current ||
      !from ||
      !to ||
      (this.#measured && covers(this.#measured, from, to));
    // When the screen is opened again, the known days are shown at once and read again.
    const days = known && !again && this.#isRead ? null : readDigests();
    this.#isRead = true;
    if (!days && isMeasured) return this.#end(load, false);
    this.isLoading = !known || !isMeasured;
    this.hasBegun ||= !this.isLoading;
    const [diary, measured] = await Promise.allSettled([
      days,
      isMeasured ? null : ZvApi.getReadings(from, to),
    ]);
    if (load === this.#load && measured.status === 'fulfilled' && measured.value)
      this.#measured = { from: from!, to: to!, readings: measured.value };
    this.#end(load, (!known && diary.status === 'rejected') || measured.status === 'rejected');
  }
  #isRead = false;
  #end(load: number, hasFailed: boolean) {
    if (load !== this.#load) return;
    this.isLoading = false;
    this.hasBegun = true;
    this.hasFailed = hasFailed;
  }

  /** Shows the metric and the range that are in the address. */
  follow(query: URLSearchParams) {
    this.key = query.get('metric') ?? '';
    const range = query.get('range') as Range;
    if (range !== 'custom' && RANGES.includes(range)) this.range = range;
  }
}

const covers = (known: Measured, from: DateKey, to: DateKey) =>
  known.from <= from && known.to >= to;

export const [getStatistics, setStatistics] = createContext<Statistics>();
