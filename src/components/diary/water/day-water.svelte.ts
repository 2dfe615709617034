import { fromStore } from 'svelte/store';
import { settings } from '@/app/settings';
import { percentOfGoal } from '@/domain/goals';
import { loggedWaterText, waterGoalText, waterTotal } from '@/domain/water';
import { getDay } from '../shown-day.svelte';

/** The water of the shown day, in the person's unit. */
export class DayWater {
  readonly #day = getDay();
  readonly #unit = fromStore(settings.waterUnit);
  readonly #goal = fromStore(settings.waterGoalMl);
  readonly #containers = fromStore(settings.waterContainers);

  readonly unit = $derived(this.#unit.current);
  readonly containers = $derived(this.#containers.current ?? []);
  /** Without the whole day nothing says how much it was. */
  readonly isKnown = $derived(this.#day.isLoaded);
  readonly logs = $derived(this.#day.stored?.water ?? []);
  readonly total = $derived(waterTotal(this.logs));
  readonly goal = $derived(Number(this.#goal.current) || 0);
  /** Of the goal; it may be more than all. */
  readonly percent = $derived(Math.round(percentOfGoal(this.total, this.goal)));
  readonly filled = $derived(Math.min(100, this.percent));

  readonly text = (ml: number) => loggedWaterText(ml, this.unit);
  readonly totalText = $derived(this.isKnown ? this.text(this.total) : '–');
  readonly goalText = $derived(waterGoalText(this.goal, this.unit));
}
