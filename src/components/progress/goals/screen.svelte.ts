import { createContext, untrack } from 'svelte';
import { fromStore } from 'svelte/store';
import { anyWellnessSourceEnabled, settings } from '@/app/settings';
import { ZvApi } from '@/data/api';
import { getAdaptiveTdee } from '@/data/api/goals';
import { energyEarnedOn, loadExpenditure } from '@/day';
import type { AdaptiveTdee } from '@/domain/adaptive-tdee';
import { addDays, localDateStr } from '@/domain/dates';
import { goalFields, goalRow, type DayValues, type GoalField } from '@/domain/goal-fields';
import { effectiveCalorieGoal, fixedCalorieGoal } from '@/domain/goals';
import { DAYS_A_WEEK } from '@/domain/lengths-of-time';
import { Nutrition } from '@/domain/nutrition';
import type { Readings } from '@/domain/readings';
import type { DateKey, DiaryDay, GoalTemplate } from '@/domain/records';
import { waterTotal } from '@/domain/water';
import { now } from '@/platform/clock';
import { today } from '@/platform/today';

export type GoalsTab = 'yours' | 'all' | 'templates';
/** The sheets that can be open over the screen. */
export type Overlay =
  | { kind: 'goal'; field: GoalField }
  | { kind: 'water' }
  | { kind: 'save' }
  | { kind: 'apply'; template: GoalTemplate };

const OLDEST = 30;

/** Asks again whenever something changes that `ask` has read. If it fails, `take` gets null. */
function follow<Answer>(
  ask: () => Promise<Answer> | undefined,
  take: (answer: Answer | null) => void,
) {
  $effect(() => {
    let isWanted = true;
    void ask()
      ?.catch(() => null)
      .then((answer) => isWanted && take(answer));
    return () => {
      isWanted = false;
    };
  });
}

/** The goals, and how far they are reached today. */
export class GoalsScreen {
  readonly #goals = fromStore(settings.goals);
  readonly #mode = fromStore(settings.calorieGoalMode);
  readonly #factor = fromStore(settings.calorieGoalFactor);
  readonly #energyUnit = fromStore(settings.energyUnit);
  readonly #weightUnit = fromStore(settings.weightUnit);
  readonly #lengthUnit = fromStore(settings.lengthUnit);
  readonly #wellness = fromStore(settings.wellnessEnabled);
  readonly #isMeasured = fromStore(anyWellnessSourceEnabled);

  tab = $state<GoalsTab>('yours');
  overlay = $state.raw<Overlay | null>(null);

  #date = $state(localDateStr(now()));
  /** This number changes when everything has to be read again. */
  #round = $state(0);
  #day = $state.raw<DiaryDay | null>(null);
  /**
   * The days before today, the newest first. Only as many are read as are needed to find the last
   * measurements.
   */
  #before = $state.raw<DayValues['measured']>([]);
  #readings = $state.raw<Readings>({});
  #burn = $state.raw<number | null>(null);
  /** The energy of exercise that may be eaten on top of the goal. */
  #earned = $state(0);
  /** Undefined until it is known whether there is an estimate. */
  estimate = $state.raw<AdaptiveTdee | null>();

  readonly mode = $derived(this.#mode.current);
  readonly #expenditure = $derived(
    { fixed: null, dynamic: this.#burn, adaptive: this.estimate?.tdee ?? null }[this.mode],
  );
  readonly fixedGoal = $derived(fixedCalorieGoal(this.#goals.current, this.#date));
  readonly calorieGoal = $derived(
    effectiveCalorieGoal(this.fixedGoal, this.#expenditure, this.#factor.current),
  );

  readonly #values = $derived.by((): DayValues => {
    const { body_stats, items = [] } = this.#day ?? {};
    return {
      date: this.#date,
      totals: Nutrition.sum(items.map(Nutrition.calculate)),
      measured: [{ date: this.#date, body_stats }, ...this.#before],
      readings: this.#readings,
      energy: {
        base: this.calorieGoal,
        earned: this.#earned,
        isMeasured: !!this.#expenditure && this.mode === 'dynamic',
      },
      isLearnt: !!this.#expenditure,
      units: {
        energyUnit: this.#energyUnit.current,
        weightUnit: this.#weightUnit.current,
        lengthUnit: this.#lengthUnit.current,
      },
    };
  });
  readonly rows = $derived(
    goalFields(this.#energyUnit.current, this.#wellness.current).map((field) =>
      goalRow(field, this.#goals.current, this.#values),
    ),
  );
  /** Null while today isn't known, which doesn't mean that nothing was drunk. */
  readonly water = $derived(this.#day && waterTotal(this.#day.water));
  /** A sign for the expenditure on which the calorie goal depends, if that is known. */
  readonly mark = $derived(
    this.#expenditure ? { fixed: '', dynamic: '⚡', adaptive: '📈' }[this.mode] : '',
  );

  readonly #lacksMeasurement = $derived(
    this.rows.some(({ field, isSet, value }) => field.kind === 'body' && isSet && value === null),
  );

  constructor() {
    const calendar = fromStore(today);
    $effect(() => {
      if (calendar.current !== untrack(() => this.#date)) untrack(this.refresh);
    });
    const ofToday = <Answer>(ask: (date: DateKey) => Promise<Answer>) => {
      void this.#round;
      return ask(this.#date);
    };
    follow(
      () => ofToday(ZvApi.getDiaryDate),
      (day) => (this.#day = day ?? this.#day),
    );
    follow(
      () =>
        this.#isMeasured.current ? ofToday((date) => ZvApi.getReadings(date, date)) : undefined,
      (readings) => (this.#readings = readings ?? this.#readings),
    );
    follow(
      () =>
        this.mode === 'dynamic' ? ofToday((date) => loadExpenditure('dynamic', date)) : undefined,
      (burn) => (this.#burn = burn),
    );
    follow(
      () => ofToday(energyEarnedOn),
      (earned) => (this.#earned = earned ?? 0),
    );
    follow(
      () => ofToday(getAdaptiveTdee),
      (estimate) => (this.estimate = estimate ?? this.estimate ?? null),
    );
    follow(
      () => (this.#day && this.#lacksMeasurement ? this.#lookBack(this.#before.length) : undefined),
      (days) => (this.#before = [...this.#before, ...(days ?? [])]),
    );
  }

  readonly open = (overlay: Overlay) => {
    this.overlay = overlay;
  };
  readonly close = () => {
    this.overlay = null;
  };

  /** Reads the day again. It may be another one by now. */
  readonly refresh = () => {
    const date = localDateStr(now());
    if (date !== this.#date) {
      this.#date = date;
      this.#day = null;
      this.#before = [];
    }
    this.#round++;
  };

  /** Reads one more week before the days that are known. */
  #lookBack(known: number) {
    const count = Math.min(DAYS_A_WEEK, OLDEST - known);
    if (count <= 0) return undefined;
    const dates = Array.from({ length: count }, (_, day) => addDays(this.#date, -known - day - 1));
    return Promise.all(
      dates.map((date) => ZvApi.getDiaryDate(date).catch((): { date: DateKey } => ({ date }))),
    );
  }
}

export const [getScreen, setScreen] = createContext<GoalsScreen>();
