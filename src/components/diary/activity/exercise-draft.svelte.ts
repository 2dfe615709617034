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

/** Exercise as it is typed. What is known of it works out its energy, until the person types their own. */
export class ExerciseDraft {
  readonly unit = settings.energyUnit.get();
  /** As it stands in the field, a usual activity in the language of the screen. */
  name = $state('');
  /** The name of a usual activity, which is stored in English, and what the field showed for it. */
  #usual = { name: '', shown: '' };
  duration = $state('');
  distance = $state('');
  energy = $state('');
  /** How much more energy than resting the picked activity takes. */
  met = $state<number | null>(null);
  isTemplate = $state(false);
  /** Kilograms. */
  weight = $state<number | null>(toNumber(getSetting('weight_kg')) || null);
  /** What was done in the last months. */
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

  /** The diary may know a newer weight than the profile; nobody waits for it. */
  #weighed = false;
  #weigh() {
    if (this.#weighed) return;
    this.#weighed = true;
    void latestWeight().then((weight) => {
      this.weight = weight ?? this.weight;
      this.#fill();
    });
  }

  #show(name: string) {
    const shown = get(named)('activities', name);
    this.#usual = { name, shown };
    this.name = shown;
  }
  /** A name from an earlier day. */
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
