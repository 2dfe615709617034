/*
 * Turns a made-up person's day into the values that each maker's device would show at a given
 * hour. `measured` fetches the day from `livedDay` and passes it to the maker's function, which
 * leaves out whatever hasn't happened yet: the night until the person is up, the workout until it
 * is over, the weighing until its minute. Nothing is stored, so the same account, date and hour
 * give the same values again.
 */
import { localDateStr } from '@/domain/dates';
import type { DateKey } from '@/domain/records';
import { KCAL_AT_REST_PER_HOUR, KM_PER_STEP, livedDay, type LivedDay } from './person';

/** The makers of the devices that the made-up person uses. */
export type Maker = 'fitbit' | 'garmin' | 'withings';
type Values = Record<string, number>;

const to = (digits: number) => (value: number) => Number(value.toFixed(digits));
const [whole, one, two] = [to(0), to(1), to(2)];

/** Adds up the part of the day that is over. */
function soFar({ hours }: LivedDay, hour: number, of: (each: LivedDay['hours'][number]) => number) {
  // The part of an hour that is over, from 0 to 1. At 7.5 the hours 0 to 6 count fully, hour 7
  // counts half and later ones not at all.
  const passed = (place: number) => Math.min(1, Math.max(0, hour - place));
  return hours.reduce((sum, each, place) => sum + of(each) * passed(place), 0);
}

/**
 * `factor` makes one device count more than another. It applies to steps and what follows from
 * them and to the calories, but not to floors.
 */
function moved(day: LivedDay, hour: number, factor: number): Values {
  const steps = soFar(day, hour, (each) => each.steps) * factor;
  const active = soFar(day, hour, (each) => each.activeKcal);
  return {
    steps: whole(steps),
    distance_km: two(steps * KM_PER_STEP),
    floors: whole(soFar(day, hour, ({ floors }) => floors)),
    active_minutes: whole(steps / 170),
    calories_out: whole((active + hour * KCAL_AT_REST_PER_HOUR) * factor),
  };
}

/**
 * Times before midnight are negative: -70 becomes 1370, which is 22:50. This holds down to -1440.
 */
const ofClock = (minutes: number) => (minutes + 1440) % 1440;

function slept({ night, fever }: LivedDay): Values {
  // Without a stage it adds up the whole night, time awake included.
  const minutes = (stage?: string) =>
    night.reduce((sum, one) => sum + (stage && one.stage !== stage ? 0 : one.to - one.from), 0);
  const [awake, deep, rem] = [minutes('AWAKE'), minutes('DEEP'), minutes('REM')];
  const asleep = minutes() - awake;
  // Eight hours of sleep earn the full 55 points, and 200 minutes of deep and REM sleep the full
  // 35. With 450 asleep, 180 deep and REM, 16 awake and no fever, the score is 51.6 + 31.5 - 2 +
  // 6, rounded to 87.
  const score = Math.min(asleep / 480, 1) * 55 + Math.min((deep + rem) / 200, 1) * 35;
  return {
    sleep_duration_min: asleep,
    sleep_deep_min: deep,
    sleep_light_min: minutes('LIGHT'),
    sleep_rem_min: rem,
    sleep_wake_min: awake,
    sleep_score: whole(score - awake / 8 - fever * 15 + 6),
    sleep_start_min: ofClock(night[0]!.from),
    sleep_end_min: ofClock(night.at(-1)!.to),
  };
}

const rested = ({ body }: LivedDay): Values => ({
  resting_hr: body.restingHeartRate,
  spo2_avg: body.oxygenPercent,
  respiratory_rate: body.breathsPerMinute,
  hrv_daily_rmssd: body.heartRateVariability,
});

const isUp = ({ night }: LivedDay, hour: number) => hour * 60 >= night.at(-1)!.to;
const hasTrained = ({ workout }: LivedDay, hour: number) => !!workout && hour * 60 >= workout.to;
/**
 * Counts the whole workout or nothing, so the minutes jump at its end, while steps grow during it.
 */
const trainedMinutes = (day: LivedDay, hour: number) =>
  hasTrained(day, hour) ? day.workout!.to - day.workout!.from : 0;

function fitbit(day: LivedDay, hour: number): Values {
  // An empty result means that nothing was measured, which differs from a day with zero steps.
  if (!day.isWatchWorn) return {};
  const trained = trainedMinutes(day, hour);
  const activity = { ...moved(day, hour, 1), active_zone_minutes: whole(trained * 1.7) };
  if (!isUp(day, hour)) return activity;
  const night = slept(day);
  const inBed = night.sleep_duration_min! + night.sleep_wake_min!;
  return {
    ...activity,
    ...night,
    ...rested(day),
    sleep_efficiency: whole((night.sleep_duration_min! / inBed) * 100),
    skin_temp_variation: two(day.body.temperature - 36.6),
    vo2_max: one(44 - day.fever),
  };
}

/** The person wears a second watch on the other arm, which counts a little more. */
function garmin(day: LivedDay, hour: number): Values {
  if (!day.isWatchWorn) return {};
  const trained = trainedMinutes(day, hour);
  const activity = {
    ...moved(day, hour, 1.03),
    moderate_intensity_min: whole(trained * 0.3),
    vigorous_intensity_min: whole(trained * 0.7),
  };
  if (!isUp(day, hour)) return activity;
  const night = slept(day);
  // Starts from the score of `slept`, before the 2 points are taken off below.
  const charged = Math.min(100, night.sleep_score! + 12);
  // Includes the hour that has begun: at 7.5 these are hours 0 to 7. The day has only mean rates,
  // so 25 is added for a peak.
  const beats = day.hours.slice(0, Math.ceil(hour)).map(({ heartRate }) => heartRate + 25);
  return {
    ...activity,
    ...night,
    ...rested(day),
    sleep_score: night.sleep_score! - 2,
    max_hr: Math.max(...beats, hasTrained(day, hour) ? day.workout!.maxHeartRate : 0),
    body_battery_high: charged,
    body_battery_low: whole(Math.max(5, charged - hour * 3 - trained / 3)),
    stress_avg: whole(28 + day.fever * 30 + (60 - day.body.heartRateVariability) / 2),
  };
}

/** Each limb's part of the whole muscle mass. */
const LIMBS = { left_arm: 0.056, right_arm: 0.058, torso: 0.51, left_leg: 0.186, right_leg: 0.19 };

/**
 * Doesn't depend on the watch. Muscle and bone make up the lean mass, and the two kinds of water
 * its 73 percent. For 80 kg with 25 percent fat that is 20 kg fat, 60 kg lean, 57 kg muscle and 3
 * kg bone.
 */
function withings({ weighing, body }: LivedDay, hour: number): Values {
  if (!weighing || hour * 60 < weighing.at) return {};
  const { kg, fatPercent } = weighing;
  const fat = (kg * fatPercent) / 100;
  const lean = kg - fat;
  const muscle = lean * 0.95;
  const segments = Object.entries(LIMBS).flatMap(([limb, part]) => [
    [`muscle_mass_${limb}_kg`, two(muscle * part)],
    [`lean_mass_${limb}_kg`, two(lean * part)],
  ]);
  return {
    weight_kg: kg,
    body_fat_pct: fatPercent,
    fat_mass_kg: two(fat),
    lean_mass_kg: two(lean),
    muscle_mass_kg: two(muscle),
    bone_mass_kg: two(lean * 0.05),
    body_water_pct: one((lean * 73) / kg),
    extracellular_water_kg: two(lean * 0.29),
    intracellular_water_kg: two(lean * 0.44),
    visceral_fat: one(fatPercent / 4),
    visceral_fat_index: one(fatPercent / 5),
    basal_metabolic_rate: whole(370 + 21.6 * lean),
    vascular_age: whole(24 + fatPercent / 2),
    metabolic_age: whole(22 + fatPercent / 1.6),
    nerve_health_score: whole(70 - fatPercent / 3),
    eda_feet: one(56 + body.heartRateVariability / 5),
    pulse_wave_velocity: one(5.4 + fatPercent / 20),
    ecg_heart_rate: body.restingHeartRate + 8,
    ecg_afib: 0,
    ...Object.fromEntries(segments),
  };
}

/** Returns how many hours of a day are over. */
export function hoursOver(date: DateKey, now = new Date()): number {
  // Date keys put the year first, so comparing them as text orders them by time. At 14:30 today
  // gives 14.5, a past day 24 and a coming one 0.
  const today = localDateStr(now);
  if (date === today) return now.getHours() + now.getMinutes() / 60;
  return date < today ? 24 : 0;
}

/**
 * The keys must be the names in `Maker`, because `measured` looks the function up by them.
 */
const makers = { fitbit, garmin, withings };

/** The values that a maker's device has for a day up to an hour; 24 is the whole day. */
export const measured = (maker: Maker, account: number, date: DateKey, hour = 24): Values =>
  makers[maker](livedDay(account, date), hour);

/** Returns the workout of a day, once it is over. A run has a track. */
export function recordedWorkout(account: number, date: DateKey, hour = 24) {
  const day = livedDay(account, date);
  // Without the watch there is no recording, even if the person trained.
  return day.isWatchWorn && hasTrained(day, hour) ? day.workout! : null;
}
