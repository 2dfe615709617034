import type english from '@/i18n/en.json';
import type { TextKey } from './text-key';

export interface BodyMeasurement {
  id: keyof typeof english.body;
  label: TextKey;
  /** The setting that contains the unit, or the unit itself. */
  unit: 'weightUnit' | 'lengthUnit' | '%';
}
const measurement = (
  id: BodyMeasurement['id'],
  unit: BodyMeasurement['unit'] = 'lengthUnit',
): BodyMeasurement => ({ id, label: `body.${id}`, unit });

/** The measurements that a person can log each day, in the usual order. */
export const BODY_MEASUREMENTS: readonly BodyMeasurement[] = [
  measurement('weight', 'weightUnit'),
  measurement('neck'),
  measurement('waist'),
  measurement('hips'),
  measurement('chest'),
  measurement('thighs'),
  measurement('biceps'),
  measurement('calves'),
  measurement('body_fat', '%'),
  measurement('body_water', '%'),
];
