import { fromStore } from 'svelte/store';
import { settings } from '@/app/settings';
import { percentOfGoal } from '@/domain/goals';
import { loggedWaterText, WATER_UNITS, waterGoalText, waterTotal } from '@/domain/water';
import { named } from '@/i18n';
import { numberText } from '@/i18n/digits';
import { getDay } from '../shown-day.svelte';

/** The water of the shown day, in the person's unit. */
export class DayWater {
  readonly #day = getDay();
  readonly #unit = fromStore(settings.waterUnit);
  readonly #goal = fromStore(settings.waterGoalMl);
  readonly #containers = fromStore(settings.waterContainers);

  readonly #named = fromStore(named);
  readonly #nameOf = (label: string) => this.#named.current('units', label);

  readonly unit = $derived(this.#unit.current);
  /** The unit's name as it is written after an amount. */
  readonly unitName = $derived(this.#nameOf(WATER_UNITS[this.unit].label));
  readonly containers = $derived(this.#containers.current ?? []);
  /** Whether all water of the day is known. */
  readonly isKnown = $derived(this.#day.isLoaded);
  readonly logs = $derived(this.#day.stored?.water ?? []);
  readonly total = $derived(waterTotal(this.logs));
  readonly goal = $derived(Number(this.#goal.current) || 0);
  /** How much of the goal was drunk. It can be more than 100. */
  readonly percent = $derived(Math.round(percentOfGoal(this.total, this.goal)));
  readonly filled = $derived(Math.min(100, this.percent));

  readonly text = (ml: number) => loggedWaterText(ml, this.unit, numberText, this.#nameOf);
  readonly totalText = $derived(this.isKnown ? this.text(this.total) : '–');
  readonly goalText = $derived(waterGoalText(this.goal, this.unit, numberText, this.#nameOf));
}
