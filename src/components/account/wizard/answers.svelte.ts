import { parseDecimal } from '@/domain/arithmetic';
import { readWeight, toKilograms } from '@/domain/body-stats';
import { localDateStr } from '@/domain/dates';
import { feetToCm, firstGoals } from '@/domain/first-goals';
import { now } from '@/platform/clock';
import type { CardId, Typed } from './services';

export type UnitSystem = 'metric' | 'imperial';

/** The default values of the fields. */
const USUAL = {
  metric: { unit: 'kg', weight: '70' },
  imperial: { unit: 'lb', weight: '155' },
} as const;

/** Returns the typed measurement, or null if it isn't above 0. */
const read = (typed: string) => {
  const number = parseDecimal(typed);
  return number > 0 ? number : null;
};

/** The answers that are stored on the device until the questions are finished. None of them is secret. */
const STORED = [
  'wantsAccount',
  'username',
  'nickname',
  'fullName',
  'email',
  'name',
  'system',
  'gender',
  'birthDate',
  'heightCm',
  'feet',
  'inches',
  'weight',
  'target',
  'activity',
  'skipped',
  'notices',
  'checksForUpdates',
] as const;

/** The person's answers so far. */
export class Answers {
  /** Whether the person wants accounts on the server, and the first one for themselves. */
  wantsAccount = $state(false);
  username = $state('');
  nickname = $state('');
  fullName = $state('');
  email = $state('');
  password = $state('');
  repeated = $state('');

  name = $state('');
  system = $state<UnitSystem | null>(null);
  gender = $state<string | null>(null);
  birthDate = $state(`${now().getFullYear() - 25}-01-01`);
  /** Whether the field contains something that isn't a date. */
  isBirthWrong = $state(false);
  heightCm = $state('170');
  feet = $state('5');
  inches = $state('9');
  weight = $state('70');
  #target = $state<string | null>(null);
  activity = $state<string | null>(null);

  typed = $state<Typed>({
    offUsername: '',
    offPassword: '',
    usdaApiKey: '',
    mealieBaseUrl: '',
    mealieApiToken: '',
    aiProvider: 'claude',
    aiApiKey: '',
  });
  skipped = $state<CardId[]>([]);
  isNotified = $state(false);
  notices = $state({
    notifWaterReminders: false,
    notifMealReminders: false,
    notifGoalCelebrations: false,
    notifWellnessAlerts: false,
  });
  checksForUpdates = $state(false);

  readonly unit = $derived(USUAL[this.system ?? 'metric'].unit);

  /** The target weight. It is the current weight until the person changes it. */
  get target(): string {
    return this.#target ?? this.weight;
  }
  set target(typed: string) {
    this.#target = typed;
  }

  readonly stored = $derived(Object.fromEntries(STORED.map((name) => [name, this[name]])));
  restore(stored: Record<string, unknown>): void {
    Object.assign(
      this,
      Object.fromEntries(STORED.flatMap((name) => (name in stored ? [[name, stored[name]]] : []))),
    );
  }

  measureIn(system: UnitSystem): void {
    this.system = system;
    this.weight = USUAL[system].weight;
    this.#target = null;
    this.heightCm = '170';
    this.feet = '5';
    this.inches = '9';
  }

  #kilograms(typed: string): number | null {
    const weight = readWeight(typed, this.unit);
    return weight > 0 ? toKilograms(weight, this.unit) : null;
  }
  #centimetres(): number | null {
    if (this.system !== 'imperial') return read(this.heightCm);
    return feetToCm(read(this.feet) ?? 0, read(this.inches) ?? 0) || null;
  }

  readonly person = $derived({
    gender: this.gender ?? 'male',
    birthDate: this.birthDate,
    heightCm: this.#centimetres(),
    weightKg: this.#kilograms(this.weight),
    targetKg: this.#kilograms(this.target),
    activity: this.activity ?? 'sedentary',
  });
  readonly goals = $derived(firstGoals(this.person, localDateStr(now())));
}
