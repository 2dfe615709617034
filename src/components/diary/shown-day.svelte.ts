import { createContext } from 'svelte';
import { fromStore } from 'svelte/store';
import { settings, settingTable } from '@/app/settings';
import { activitySummary, currentDate, currentEntry, dayExpenditure, diaryLoadError } from '@/day';
import {
  effectiveCalorieGoal,
  fixedCalorieGoal,
  isOverEating,
  nutrientGoal,
  percentOfGoal,
  type DayEnergy,
} from '@/domain/goals';
import { Nutrition } from '@/domain/nutrition';
import { nutritionBar } from '@/domain/nutrition-bar';
import type { DiaryItem, NutritionMap } from '@/domain/records';
import { MACROS } from '@/components/ui/macros';
import { named } from '@/i18n';

/** An entry with its nutrition. All numbers on the screen are computed from these. */
export interface Entry {
  item: DiaryItem;
  nutrition: NutritionMap;
}
/** One of the person's meals. Its entries have the number of its place as `meal`. */
export interface Meal {
  name: string;
  /** The name in the settings, where the usual meals have English names. */
  storedName: string;
  slot: number;
  entries: Entry[];
}

const energyUnit = fromStore(settings.energyUnit);
export const energyOf = ({ nutrition }: Pick<Entry, 'nutrition'>) =>
  Nutrition.roundEnergy(nutrition.calories, energyUnit.current);

/**
 * The day that the diary shows, and all its numbers. While it loads, nothing of the previous day is
 * shown.
 */
export class ShownDay {
  readonly #date = fromStore(currentDate);
  readonly #stored = fromStore(currentEntry);
  readonly #failed = fromStore(diaryLoadError);
  readonly #burned = fromStore(activitySummary);
  readonly #expenditure = fromStore(dayExpenditure);
  readonly #mealNames = fromStore(settings.mealNames);
  readonly #named = fromStore(named);
  readonly #goals = fromStore(settings.goals);
  readonly #mode = fromStore(settings.calorieGoalMode);
  readonly #factor = fromStore(settings.calorieGoalFactor);
  readonly #showsActivity = fromStore(settings.diaryShowActivity);
  readonly #earnsBack = fromStore(settings.calorieAdjustFromActivity);

  readonly date = $derived(this.#date.current);
  /** The stored day, with its water, notes and marks. Null while it loads. */
  readonly stored = $derived(this.#stored.current);
  /**
   * Whether the day couldn't be read. It may contain more than what was logged here since, so its
   * sums are unknown.
   */
  readonly isUnread = $derived(this.#failed.current);
  readonly isLoaded = $derived(!!this.stored && !this.isUnread);

  readonly entries = $derived(
    (this.stored?.items ?? []).map((item): Entry => ({
      item,
      nutrition: Nutrition.calculate(item),
    })),
  );
  readonly meals = $derived(
    (this.#mealNames.current ?? settingTable.mealNames.fallback).map((storedName, slot): Meal => {
      const entries = this.entries.filter(({ item }) => Number(item.meal ?? 0) === slot);
      return { name: this.#named.current('meals', storedName), storedName, slot, entries };
    }),
  );
  /** Returns the current name of a meal, because the language may change while something is open. */
  readonly nameOf = (slot: number) => this.meals[slot]?.name ?? '';

  readonly totals = $derived(
    this.isUnread ? {} : Nutrition.sum(this.entries.map(({ nutrition }) => nutrition)),
  );
  readonly eaten = $derived(energyOf({ nutrition: this.totals }));
  readonly shares = $derived(Nutrition.macroPercents(this.totals));

  /** The energy that the person has burned on this day, if it is known and the goal depends on it. */
  readonly expenditure = $derived(this.#expenditure.current);
  readonly baseGoal = $derived(
    effectiveCalorieGoal(
      fixedCalorieGoal(this.#goals.current, this.date),
      this.expenditure,
      this.#factor.current,
    ),
  );
  /** The energy of exercise that may be eaten on top of the goal. */
  readonly earned = $derived(
    this.#showsActivity.current && this.#earnsBack.current
      ? Math.max(0, this.#burned.current.effective)
      : 0,
  );
  readonly goal = $derived(this.baseGoal + this.earned);
  /** Whether the calorie goal has to be reached, instead of kept. */
  readonly isGoalMin = $derived(!!this.#goals.current.calories?.isMin);
  readonly isOver = $derived(isOverEating(this.eaten, this.goal, this.isGoalMin));
  readonly #energy = $derived<DayEnergy>({
    base: this.baseGoal,
    earned: this.earned,
    isMeasured: !!this.expenditure && this.#mode.current === 'dynamic',
  });
  readonly percent = $derived(Math.min(100, percentOfGoal(this.eaten, this.goal)));

  /** In grams, with the day's goal if there is one. */
  readonly macros = $derived(
    MACROS.map((macro) => ({
      ...macro,
      grams: this.totals[macro.id] ?? 0,
      goal: nutrientGoal(this.#goals.current, macro.id, this.date, this.#energy),
    })),
  );
  readonly nutrients = $derived(
    nutritionBar(this.totals, this.#goals.current, this.date, energyUnit.current, this.#energy),
  );
}

export const [getDay, setDay] = createContext<ShownDay>();
