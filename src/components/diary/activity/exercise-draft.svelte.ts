import { get } from 'svelte/store';
import { getSetting, settings } from '@/app/settings';
import { getActivityHabits, latestWeight } from '@/day';
import { kcalFromMet, type CatalogueActivity } from '@/domain/activities';
import { parseDecimal, toNumber } from '@/domain/arithmetic';
import { Nutrition } from '@/domain/nutrition';
import type { ActivityDraft, ActivityEntry, DateKey } from '@/domain/records';
import { named } from '@/i18n';

const text = (value: unknown) => (value == null || value === '' ? '' : String(value));
const whole = (typed: string) => Math.max(0, Math.round(parseDecimal(typed) || 0));

/**
 * Exercise while it is typed. Its energy is computed from the activity, the weight and the
 * duration, until the person types another number.
 */
export class ExerciseDraft {
  readonly unit = settings.energyUnit.get();
  /** The text of the field. Activities of the catalogue are in the person's language. */
  name = $state('');
  /**
   * The English name under which the last chosen activity is stored, and the text that the field
   * showed for it.
   */
  #usual = { name: '', shown: '' };
  duration = $state('');
  distance = $state('');
  energy = $state('');
  /** How many times more energy the chosen activity takes than resting. */
  met = $state<number | null>(null);
  isTemplate = $state(false);
  /** In kilograms. */
  weight = $state<number | null>(toNumber(getSetting('weight_kg')) || null);
  /** The exercise of the last months, and the templates. */
  habits = $state.raw<{ names: string[]; templates: ActivityEntry[] }>({
    names: [],
    templates: [],
  });
  #isTyped: boolean;

  constructor(
    readonly date: DateKey,
    readonly entry?: ActivityEntry,
  ) {
    this.#isTyped = !!entry;
    if (entry) {
      this.#show(entry.name);
      this.energy = this.#energyText(entry.kcal);
      this.duration = text(entry.duration_min);
      this.distance = text(entry.distance);
      this.met = entry.met ?? null;
      this.isTemplate = !!entry.is_template;
    }
    void getActivityHabits().then((habits) => (this.habits = habits));
    if (this.met) this.#weigh();
  }

  #energyText = (kcal: number) => String(Nutrition.displayEnergy(kcal, this.unit).value);

  readonly estimate = $derived(
    kcalFromMet({ met: this.met, weightKg: this.weight, durationMin: parseDecimal(this.duration) }),
  );
  #fill() {
    if (this.estimate && !this.#isTyped) this.energy = this.#energyText(this.estimate);
  }

  /** Whether the weight was looked up. The diary may know a newer one than the profile. */
  #weighed = false;
  #weigh() {
    if (this.#weighed) return;
    this.#weighed = true;
    void latestWeight().then((weight) => {
      this.weight = weight;
      this.#fill();
    });
  }

  #show(name: string) {
    const shown = get(named)('activities', name);
    this.#usual = { name, shown };
    this.name = shown;
  }
  /** Takes the name of an earlier exercise. */
  nameAfter(name: string) {
    this.typeName('');
    this.#show(name);
  }
  typeName(name: string) {
    this.name = name;
    this.met = null;
    this.#isTyped = false;
  }
  typeDuration(duration: string) {
    this.duration = duration;
    this.#fill();
  }
  typeEnergy(energy: string) {
    this.energy = energy;
    this.#isTyped = true;
  }

  take({ name, met }: CatalogueActivity) {
    this.#show(name);
    this.#attach(met);
  }
  takeTemplate({ name, met, duration_min, distance }: ActivityEntry) {
    this.#show(name);
    if (duration_min) this.duration = text(duration_min);
    this.distance = text(distance);
    this.#attach(met ?? null);
  }
  #attach(met: number | null) {
    this.met = met;
    this.#isTyped = false;
    if (met) this.#weigh();
    this.#fill();
  }

  read(): ActivityDraft {
    const typed = Math.max(0, parseDecimal(this.energy) || 0);
    const name = this.name.trim();
    return {
      date: this.date,
      name: name === this.#usual.shown ? this.#usual.name : name,
      kcal: Math.round(this.unit === 'kJ' ? Nutrition.kjToKcal(typed) : typed),
      duration_min: this.duration ? whole(this.duration) : null,
      distance: this.distance.trim() || null,
      met: this.met,
      is_template: this.isTemplate ? 1 : 0,
      source: this.met ? 'compendium' : (this.entry?.source ?? 'manual_form'),
    };
  }
}
