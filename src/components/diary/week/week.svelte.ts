import { untrack } from 'svelte';
import { SvelteMap } from 'svelte/reactivity';
import { fromStore } from 'svelte/store';
import { onNews } from '@/app/news';
import { settings } from '@/app/settings';
import { activitySummary, calorieGoalOf, loadExpenditure, onDaySaved } from '@/day';
import { ZvApi } from '@/data/api';
import { wholeDay } from '@/domain/day';
import { digestDay, type DayDigest } from '@/domain/day-digest';
import { dayStatus, type DayStatus } from '@/domain/day-status';
import { percentOfGoal } from '@/domain/goals';
import type { DateKey } from '@/domain/records';
import { datesOfWeek } from '@/domain/week';
import { today } from '@/platform/today';
import { getDay } from '../shown-day.svelte';

export interface WeekDay {
  date: DateKey;
  digest: DayDigest | null;
  percent: number;
  status: DayStatus;
}

/** The seven days around the one that is shown, each with the goal of its own date. */
export class Week {
  readonly #day = getDay();
  readonly #today = fromStore(today);
  readonly #digests = new SvelteMap<DateKey, DayDigest | null>();
  readonly #goals = new SvelteMap<DateKey, number>();

  readonly dates = $derived(datesOfWeek(this.#day.date));
  readonly #first = $derived(this.dates[0]!);
  readonly today = $derived(this.#today.current);

  readonly days = $derived(
    this.dates.map((date): WeekDay => {
      const { stored, isLoaded } = this.#day;
      // The shown day contains changes that weren't read yet. If it couldn't be read as a whole,
      // the older digest counts.
      const shown = date === this.#day.date && isLoaded ? stored : null;
      const digest = shown ? digestDay(shown) : (this.#digests.get(date) ?? null);
      const goal = shown ? this.#day.goal : (this.#goals.get(date) ?? 0);
      const kcal = digest?.kcal ?? 0;
      return {
        date,
        digest,
        percent: Math.min(100, Math.round(percentOfGoal(kcal, goal))),
        status: dayStatus(date, this.today, kcal, goal || kcal, this.#day.isGoalMin),
      };
    }),
  );

  constructor() {
    $effect(() => void this.#read(datesOfWeek(this.#first)));
    const again = () => {
      void this.#read(this.dates);
      void this.#readGoals(this.dates);
    };
    $effect(() => onNews(again));
    $effect(() => onDaySaved((day) => this.#digests.set(day.date, digestDay(day))));
    const { goals, calorieGoalMode, calorieGoalFactor } = settings;
    const choices = [goals, calorieGoalMode, calorieGoalFactor].map((one) =>
      fromStore<unknown>(one),
    );
    // Exercise may raise the goal. The new goal stays when another day is shown.
    const burned = fromStore(activitySummary);
    $effect(() => {
      void burned.current;
      const date = untrack(() => this.#day.date);
      if (settings.calorieAdjustFromActivity.get()) void this.#readGoals([date]);
    });
    $effect(() => {
      for (const choice of choices) void choice.current;
      void this.#readGoals(datesOfWeek(this.#first));
    });
  }

  async #read(dates: readonly DateKey[]) {
    const read = async (date: DateKey) => {
      const day = await ZvApi.getDiaryDate(date).catch(() => undefined);
      // If a day couldn't be read, its last digest stays.
      if (day !== undefined) this.#digests.set(date, digestDay(wholeDay(date, day)));
    };
    await Promise.all(dates.map(read));
  }

  async #readGoals(dates: readonly DateKey[]) {
    // An estimated expenditure is the same on each date, and takes long to compute.
    const isLearnt = settings.calorieGoalMode.get() === 'adaptive';
    const learnt = isLearnt ? loadExpenditure('adaptive', dates[0]!) : undefined;
    const read = async (date: DateKey) => {
      const { base, earned } = await calorieGoalOf(date, learnt);
      this.#goals.set(date, base + earned);
    };
    await Promise.all(dates.map(read));
  }
}
