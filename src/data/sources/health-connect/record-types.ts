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

/** Values by the names under which they are stored. */
export type MeasuredValues = Record<string, number>;

/** A value that the phone adds up over the day. */
interface Total {
  total: string;
  factor?: number;
  /** The number of decimal places. Without it the value is a whole number. */
  decimals?: number;
}
/** Values that are taken from the last record of the day. */
interface Last {
  last: Record<string, (record: PhoneRecord) => number | undefined>;
  decimals?: number;
}
/** Values that are computed from all records since the morning of an earlier day. */
interface All {
  daysBefore: number;
  all: (records: readonly PhoneRecord[], date: DateKey) => MeasuredValues;
}
export type RecordType = Total | Last | All;

/** Everything that is read of the phone's health data, by Health Connect's own names. */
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
    all(sessions): MeasuredValues {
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
