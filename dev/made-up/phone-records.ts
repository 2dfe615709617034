import { noonOf } from '@/domain/dates';
import { DAY, SECOND } from '@/domain/lengths-of-time';
import type { DateKey } from '@/domain/records';
import { hoursOver, measured } from './measured';
import { chance, FIRST_ACCOUNT, KCAL_AT_REST_PER_HOUR, livedDay, type LivedDay } from './person';

/** A record that the made-up person's apps have written into the phone's health data. */
export interface MadeUpRecord {
  startTime: string;
  endTime: string;
  /** The fields of this type of record. If it is about a single moment, `text` says the same. */
  fields: object;
  text?: string;
}

const mean = (values: number[]) => values.reduce((sum, one) => sum + one, 0) / values.length;

/** Sums of a day up to an hour, in the units of the phone. */
const TOTALS: Record<string, (day: LivedDay, hour: number, date: DateKey) => number | undefined> = {
  Steps: (_, hour, date) => known(date, hour).steps,
  Distance: (_, hour, date) => (known(date, hour).distance_km ?? 0) * 1000,
  FloorsClimbed: (_, hour, date) => known(date, hour).floors,
  TotalCaloriesBurned: (_, hour, date) => known(date, hour).calories_out,
  ActiveCaloriesBurned: (_, hour, date) =>
    (known(date, hour).calories_out ?? 0) - hour * KCAL_AT_REST_PER_HOUR,
  HeartRate: ({ isWatchWorn, hours }, hour) =>
    isWatchWorn ? mean(hours.slice(0, Math.ceil(hour)).map((each) => each.heartRate)) : undefined,
  Hydration: (_, hour, date) =>
    Math.round((chance(FIRST_ACCOUNT, date, 'water', 5, 9) * hour) / 24) / 4,
};
const known = (date: DateKey, hour: number) => measured('fitbit', FIRST_ACCOUNT, date, hour);

type Moment = [minute: number, fields: object, text: string];

const POUNDS = 0.45359237;

/**
 * Measurements of a single moment: when the person wakes up, or is on the scale. The scale's texts
 * are in pounds.
 */
const MOMENTS: Record<string, (day: LivedDay, date: DateKey) => Moment | false | null> = {
  RestingHeartRate: ({ isWatchWorn, night, body: { restingHeartRate: beats } }) =>
    isWatchWorn && [night.at(-1)!.to, { beatsPerMinute: beats }, `beatsPerMinute=${beats}`],
  RespiratoryRate: ({ isWatchWorn, night, body: { breathsPerMinute: rate } }) =>
    isWatchWorn && [night.at(-1)!.to, { rate }, `rate=${rate}`],
  OxygenSaturation: ({ isWatchWorn, night, body: { oxygenPercent } }) =>
    isWatchWorn && [
      night.at(-1)!.to,
      { percentage: { value: oxygenPercent } },
      `percentage=${oxygenPercent}%`,
    ],
  Vo2Max: ({ isWatchWorn, fever }) =>
    isWatchWorn && [
      600,
      { vo2MillilitersPerMinuteKilogram: 44 - fever },
      `vo2MillilitersPerMinuteKilogram=${44 - fever}`,
    ],
  BodyTemperature: ({ fever, body: { temperature } }) =>
    fever > 0 && [
      540,
      { temperature: { inCelsius: temperature, inFahrenheit: temperature * 1.8 + 32 } },
      `temperature=${temperature} Celsius`,
    ],
  BloodPressure(_, date) {
    const systolic = Math.round(chance(FIRST_ACCOUNT, date, 'pressure', 112, 126));
    const inMillimeters = (value: number) => ({ inMillimetersOfMercury: value });
    return [
      450,
      { systolic: inMillimeters(systolic), diastolic: inMillimeters(systolic - 41) },
      `systolic=${systolic} mmHg, diastolic=${systolic - 41} mmHg`,
    ];
  },
  Weight: (day) => onScale(day, 'weight', () => 1),
  LeanBodyMass: (day) => onScale(day, 'mass', (fat) => 1 - fat),
  BoneMass: (day) => onScale(day, 'mass', (fat) => (1 - fat) * 0.05),
  BodyFat: ({ weighing }) =>
    weighing && [
      weighing.at,
      { percentage: { value: weighing.fatPercent } },
      `percentage=${weighing.fatPercent}%`,
    ],
  BasalMetabolicRate: ({ weighing }) =>
    weighing && [
      weighing.at,
      { basalMetabolicRate: { inWatts: (KCAL_AT_REST_PER_HOUR * 24 * 4184) / (DAY / SECOND) } },
      `basalMetabolicRate=${KCAL_AT_REST_PER_HOUR * 24} kilocaloriesPerDay`,
    ],
};
function onScale(
  { weighing }: LivedDay,
  name: string,
  part: (fat: number) => number,
): Moment | null {
  if (!weighing) return null;
  const kg = weighing.kg * part(weighing.fatPercent / 100);
  return [
    weighing.at,
    { [name]: { inKilograms: kg } },
    `${name}=${(kg / POUNDS).toFixed(3)} pounds`,
  ];
}

const atMinute = (date: DateKey, minute: number) =>
  new Date(noonOf(date).setHours(0, minute, 0, 0)).toISOString();

/**
 * Returns two records of a night. The one of the watch has its stages, the one of the alarm clock
 * only its beginning and end.
 */
function nights({ night, isWatchWorn }: LivedDay, date: DateKey): MadeUpRecord[] {
  const [from, to] = [night[0]!.from, night.at(-1)!.to];
  const stages = night.map((one) => ({
    startTime: atMinute(date, one.from),
    endTime: atMinute(date, one.to),
    stage: one.stage,
  }));
  const session = (app: string, start: number, end: number, stages: object[]) => ({
    startTime: atMinute(date, start),
    endTime: atMinute(date, end),
    fields: { stages, metadata: { id: `${app}-night-${date}`, dataOrigin: app } },
  });
  const clock = session('com.example.clock', from - 12, to + 9, []);
  return isWatchWorn ? [clock, session('com.example.watch', from, to, stages)] : [clock];
}

function exercises({ workout, isWatchWorn }: LivedDay, date: DateKey): MadeUpRecord[] {
  if (!workout || !isWatchWorn) return [];
  const { from, to, type, name } = workout;
  const metadata = { id: `workout-${date}`, dataOrigin: 'com.example.watch' };
  const fields = { exerciseType: type, title: name, metadata };
  return [{ startTime: atMinute(date, from), endTime: atMinute(date, to), fields }];
}

/** Returns the energy of the workout, and that of the whole day as another app has recorded it. */
function energies(day: LivedDay, date: DateKey): MadeUpRecord[] {
  const energy = (inKilocalories: number) => ({ energy: { inKilocalories } });
  const own = exercises(day, date).map((one) => ({ ...one, fields: energy(day.workout!.kcal) }));
  const whole = { startTime: atMinute(date, 0), endTime: atMinute(date, 1440) };
  return [{ ...whole, fields: energy(2300) }, ...own];
}

/** Returns all records of a type that belong to a day, the oldest first. */
export function recordsOfDay(type: string, date: DateKey): MadeUpRecord[] {
  const day = livedDay(FIRST_ACCOUNT, date);
  if (type === 'SleepSession') return nights(day, date);
  if (type === 'ExerciseSession') return exercises(day, date);
  if (type === 'TotalCaloriesBurned') return energies(day, date);
  const moment = MOMENTS[type]?.(day, date);
  if (!moment) return [];
  const [minute, fields, text] = moment;
  const time = atMinute(date, minute);
  return [{ startTime: time, endTime: time, fields: { time, ...fields }, text }];
}

/** Returns the sum of a day up to now, or none where nothing was measured. */
export function totalOfDay(type: string, date: DateKey, now: Date): number | undefined {
  const hour = hoursOver(date, now);
  return hour ? TOTALS[type]?.(livedDay(FIRST_ACCOUNT, date), hour, date) : undefined;
}
