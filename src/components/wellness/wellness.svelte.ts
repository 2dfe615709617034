import { createContext, untrack } from 'svelte';
import { fromStore, get } from 'svelte/store';
import { getWay, isNative } from '@/app/runtime';
import {
  anyWellnessSourceEnabled,
  burnIsMeasured,
  fitbitFamilyEnabled,
  settings,
} from '@/app/settings';
import { offlineState } from '@/data/offline';
import { isConnected, lastSync, links, WATCH_PROVIDERS, syncOnOpening } from '@/data/wellness';
import { addDays, isDateKey, localDateStr } from '@/domain/dates';
import { DAYS_A_WEEK } from '@/domain/lengths-of-time';
import { READING_SOURCES, type Readings } from '@/domain/readings';
import type { DateKey } from '@/domain/records';
import { chronotype, DAYS_LOOKED_BACK } from '@/domain/wellness/chronotype';
import type { WellnessUnits } from '@/domain/wellness/metric-value';
import type { Wearer } from '@/domain/wellness/metrics';
import { newlyReached } from '@/domain/wellness/new-goals';
import { baselineOf } from '@/domain/wellness/readiness';
import { computeReadiness } from '@/domain/wellness/readiness-card';
import { DEBT_WINDOWS, sleepDebt } from '@/domain/wellness/sleep-debt';
import { bodyValuesOn, cardValuesOn, pastDays } from '@/domain/wellness/day-values';
import type { RecordedWorkout } from '@/domain/wire';
import { tabStorage } from '@/platform/browser-storage';
import { now } from '@/platform/clock';
import { today } from '@/platform/today';
import { KnownReadings } from './readings.svelte';
import { Sources } from './sources.svelte';
import { WELLNESS_TABS, type WellnessTab } from './tabs';
import { Workouts } from './workouts.svelte';

const FLASH = 1200;

/** Returns the day that another screen has asked for. The next call returns null. */
function takeTarget(today: DateKey): DateKey | null {
  const TARGET = 'zv:wellnessTargetDate';
  const date = tabStorage.read(TARGET);
  tabStorage.write(TARGET, null);
  return isDateKey(date) && date <= today ? date : null;
}

/** The state of the screen. Everything but the readings is computed. */
export class Wellness {
  today = $state(localDateStr(now()));
  date = $state(takeTarget(this.today) ?? this.today);
  overlay = $state.raw<{ kind: 'calendar' } | { kind: 'workout'; workout: RecordedWorkout } | null>(
    null,
  );
  debtWindow = $state<(typeof DEBT_WINDOWS)[number]>(14);
  /** Metrics whose goal was just reached. */
  flashing = $state.raw<readonly string[]>([]);

  readonly #settings = {
    goals: fromStore(settings.goals),
    wellnessMetrics: fromStore(settings.wellnessMetrics),
    fitbit: fromStore(settings.fitbitEnabled),
    googleHealth: fromStore(settings.googleHealthEnabled),
    garmin: fromStore(settings.garminEnabled),
    withings: fromStore(settings.withingsEnabled),
    phone: fromStore(settings.healthConnectEnabled),
    workouts: fromStore(settings.workoutsEnabled),
    distUnit: fromStore(settings.distUnit),
    energyUnit: fromStore(settings.energyUnit),
    tempUnit: fromStore(settings.tempUnit),
    weightUnit: fromStore(settings.weightUnit),
  };
  readonly #wearsWatch = fromStore(burnIsMeasured);
  readonly #wearsFitbit = fromStore(fitbitFamilyEnabled);
  readonly #isAnyOn = fromStore(anyWellnessSourceEnabled);
  readonly isOn = $derived(this.#isAnyOn.current);
  readonly units = $derived<WellnessUnits>({
    distUnit: this.#settings.distUnit.current,
    energyUnit: this.#settings.energyUnit.current,
    tempUnit: this.#settings.tempUnit.current,
    weightUnit: this.#settings.weightUnit.current,
  });

  readonly tabs = $derived(
    WELLNESS_TABS.filter(({ id }) =>
      id === 'body'
        ? this.#settings.withings.current || this.#settings.phone.current
        : this.#wearsWatch.current,
    ),
  );
  chosen = $state<WellnessTab>('activity');
  readonly tab = $derived(
    (this.tabs.find(({ id }) => id === this.chosen) ?? this.tabs[0])?.id ?? 'activity',
  );

  readonly readings = new KnownReadings();
  readonly sources = new Sources(() => this);
  readonly workouts = new Workouts();

  /** Whether the day was read. It may be empty all the same. */
  readonly isRead = $derived(this.readings.has(this.date));
  /** Why values may be missing, on this day or on those that most cards look back on. */
  readonly problem = $derived(
    this.readings.problemFrom(this.#oldest) ??
      this.readings.problemFrom(this.date) ??
      (this.tab === 'activity' && this.#settings.workouts.current
        ? this.workouts.problemOn(this.date)
        : null),
  );
  /**
   * The readings that count. A watch that is switched off is left out, but a phone uses all
   * readings that it has.
   */
  readonly #worn = $derived.by((): Readings => {
    const { garmin, withings } = this.#settings;
    const isOn = {
      fitbit: this.#wearsFitbit.current,
      garmin: garmin.current,
      withings: withings.current,
    };
    const { current } = this.readings;
    const counted = READING_SOURCES.filter(
      (source) => current[source] && (isNative || isOn[source]),
    );
    return Object.fromEntries(counted.map((source) => [source, current[source]]));
  });
  /** A value of each metric that has any. */
  readonly #measured = $derived<Record<string, number>>(
    Object.assign({}, ...Object.values(this.#worn).flatMap((days) => Object.values(days))),
  );
  readonly wearer = $derived<Wearer>({
    wellnessMetrics: this.#settings.wellnessMetrics.current,
    fitbit: this.#settings.fitbit.current || this.#settings.googleHealth.current,
    garmin: this.#settings.garmin.current,
    withings: this.#settings.withings.current,
    phone: this.#settings.phone.current,
    measured: this.#measured,
  });
  readonly day = $derived(cardValuesOn(this.#worn, this.date));
  readonly body = $derived(bodyValuesOn(this.readings.current, this.date));
  readonly hasReadings = $derived(
    Object.values(this.readings.current).some((days) => Object.keys(days).length),
  );
  readonly #connection = fromStore(offlineState);
  readonly isOnline = $derived(this.#connection.current.online);
  /** A phone alone needs no network, because it reads its own data. */
  readonly isReachable = $derived(this.isOnline || getWay() === 'phone alone');
  /**
   * Whether nothing is connected and nothing was ever measured. Without a connection nobody knows
   * that.
   */
  readonly lacksDevice = $derived(
    this.isReachable &&
      this.sources.isKnown &&
      this.readings.has(this.today) &&
      !this.sources.all.length &&
      !this.hasReadings,
  );
  readonly dayWorkouts = $derived(
    (this.#settings.workouts.current && this.workouts.on(this.date)) || [],
  );

  /* These values are about the days up to today, whatever day is shown. */
  readonly week = $derived(pastDays(this.#worn, this.today, DAYS_A_WEEK));
  readonly #debts = $derived(
    DEBT_WINDOWS.map((nights) =>
      sleepDebt(this.#worn, this.today, nights, this.#settings.goals.current),
    ),
  );
  readonly debt = $derived(this.#debts[DEBT_WINDOWS.indexOf(this.debtWindow)]);
  /**
   * The periods for the sleep debt. One without any nights can't be chosen, because the card would
   * disappear, and with it the way back.
   */
  readonly debtWindows = $derived(
    DEBT_WINDOWS.map((value, place) => ({ value, disabled: !this.#debts[place] })),
  );
  readonly chronotype = $derived(chronotype(this.#worn, this.today));
  readonly readiness = $derived(
    computeReadiness(cardValuesOn(this.#worn, this.today), baselineOf(this.#worn, this.today)),
  );

  readonly #synced = fromStore(lastSync);
  readonly #links = fromStore(links);
  /** This number changes when everything has to be read again. */
  #round = $state(0);

  constructor() {
    $effect(() => {
      const { today } = this;
      if (this.isOn) this.#follow(() => void this.readings.read(this.#oldest, today));
    });
    $effect(() => {
      const { date } = this;
      if (date < this.#oldest) this.#follow(() => void this.readings.read(date, date));
    });
    $effect(() => {
      const { date } = this;
      if (this.#settings.workouts.current) this.#follow(() => void this.workouts.read(date));
    });
    $effect(() => {
      const { date } = this;
      const isMissing = this.#settings.workouts.current && !this.workouts.on(date)?.length;
      if (isMissing && this.workouts.on(date) && isConnected(this.#links.current.fitbit))
        untrack(() => void this.workouts.seekFirst(date));
    });
    // If the screen stays open overnight, it shows the new day in the morning.
    const calendar = fromStore(today);
    $effect(() => {
      if (calendar.current !== untrack(() => this.today)) untrack(this.refresh);
    });
    this.#fetchNews();
    this.#celebrate();
  }

  get #oldest(): DateKey {
    return addDays(this.today, 1 - DAYS_LOOKED_BACK);
  }

  /** Runs `work` now, and whenever there may be new readings. */
  #follow(work: () => void): void {
    void this.#round;
    void this.isOnline;
    untrack(work);
  }

  /** Called after a sync. Only the source with new readings is read again. */
  #take(name: string): void {
    const { date, today } = this;
    const source = READING_SOURCES.find((one) => WATCH_PROVIDERS[one].name === name);
    if (!source) return this.refresh();
    void this.readings.refresh(source, this.#oldest, today);
    if (date < this.#oldest) void this.readings.refresh(source, date, date);
    if (source === 'fitbit' && this.#settings.workouts.current) void this.workouts.seek(date);
  }

  #fetchNews(): void {
    let fetched = '';
    $effect(() => {
      const { today } = this;
      if (!this.isOn || !this.sources.isKnown || fetched === today) return;
      fetched = today;
      if (untrack(() => this.date) === today) untrack(() => void syncOnOpening(today));
    });
    let last = get(lastSync);
    $effect(() => {
      const { at, name } = this.#synced.current;
      if (at === last.at && name === last.name) return;
      last = { at, name };
      untrack(() => this.#take(name));
    });
  }

  #celebrate(): void {
    const { goalCelebrations, disableAnimations } = settings;
    let before: Record<string, number> = {};
    $effect(() => {
      if (!this.isRead || !goalCelebrations.get() || disableAnimations.get()) return;
      const values = { ...this.day, ...this.readings.current.withings?.[this.date] };
      const reached = newlyReached(this.#settings.goals.current, values, before);
      before = values;
      if (!reached.length) return;
      untrack(() => (this.flashing = [...this.flashing, ...reached]));
      setTimeout(() => {
        this.flashing = this.flashing.filter((metric) => !reached.includes(metric));
      }, FLASH);
    });
  }

  /** Reads everything again. In the morning people want to see the night that has just ended. */
  readonly refresh = (): void => {
    const today = localDateStr(now());
    if (this.date === this.today) this.date = today;
    this.today = today;
    this.#round++;
  };

  readonly show = (date: DateKey): void => {
    this.overlay = null;
    if (date <= this.today) this.date = date;
  };
  readonly step = (days: 1 | -1): void => this.show(addDays(this.date, days));
  readonly close = (): void => {
    this.overlay = null;
  };
  readonly openWorkout = (workout: RecordedWorkout): void => {
    this.overlay = { kind: 'workout', workout };
    if (workout.has_gps && this.workouts.routeOf(workout).length < 2)
      void this.workouts.askRoute(workout);
  };
}

export const [getWellness, setWellness] = createContext<Wellness>();
