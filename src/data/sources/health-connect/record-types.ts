import type { DateKey } from '@/domain/records';
import { sleepNightMetrics } from '@/domain/wellness/night';
import type { RawSleepSession } from '@/domain/wellness/night-sessions';
import {
  parseBasalMetabolicRate,
  parseDiastolic,
  parseMassKg,
  parsePercentage,
  parsePulse,
  parseRate,
  parseSystolic,
  parseTemperatureC,
  parseVo2Max,
  type PhoneRecord,
} from '@/domain/wellness/phone-values';
import { activeMinutes, type RawExercise } from '@/domain/wellness/phone-workouts';

/** Metrics by the names that they are stored under. */
export type Values = Record<string, number>;

/** A day's total, as the phone adds it up. */
interface Total {
  total: string;
  factor?: number;
  /** Without it, whole numbers. */
  decimals?: number;
}
/** What the day's last record says. */
interface Last {
  last: Record<string, (record: PhoneRecord) => number | undefined>;
  decimals?: number;
}
/** What follows from all records since the morning of a day before. */
interface All {
  daysBefore: number;
  all: (records: readonly PhoneRecord[], date: DateKey) => Values;
}
export type RecordType = Total | Last | All;

/** All that is read of a phone's health data, by the phone's own names. */
export const RECORD_TYPES: Record<string, RecordType> = {
  Steps: { total: 'steps' },
  Distance: { total: 'distance_km', factor: 0.001, decimals: 2 },
  TotalCaloriesBurned: { total: 'calories_out' },
  ActiveCaloriesBurned: { total: 'active_calories' },
  HeartRate: { total: 'avg_heart_rate' },
  RestingHeartRate: { last: { resting_hr: parsePulse } },
  Weight: { last: { weight_kg: parseMassKg }, decimals: 1 },
  SleepSession: {
    daysBefore: 1,
    all: (sessions, date) => sleepNightMetrics(sessions as RawSleepSession[], date),
  },
  ExerciseSession: {
    daysBefore: 0,
    all(sessions): Values {
      const active_minutes = activeMinutes(sessions as RawExercise[]);
      return active_minutes ? { active_minutes } : {};
    },
  },
  BloodPressure: {
    last: { blood_pressure_systolic: parseSystolic, blood_pressure_diastolic: parseDiastolic },
  },
  OxygenSaturation: { last: { spo2_avg: parsePercentage }, decimals: 1 },
  BodyFat: { last: { body_fat_pct: parsePercentage }, decimals: 1 },
  RespiratoryRate: { last: { respiratory_rate: parseRate }, decimals: 1 },
  FloorsClimbed: { total: 'floors' },
  Hydration: { total: 'water_ml', factor: 1000 },
  BoneMass: { last: { bone_mass_kg: parseMassKg }, decimals: 2 },
  LeanBodyMass: { last: { lean_mass_kg: parseMassKg }, decimals: 1 },
  BodyTemperature: { last: { body_temperature: parseTemperatureC }, decimals: 1 },
  BasalMetabolicRate: { last: { basal_metabolic_rate: parseBasalMetabolicRate } },
  Vo2Max: { last: { vo2_max: parseVo2Max }, decimals: 1 },
};
