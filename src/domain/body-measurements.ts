export interface BodyMeasurement {
  id: string;
  label: string;
  /** The setting that tells the unit, or the unit itself. */
  unit: 'weightUnit' | 'lengthUnit' | '%';
}
const measurement = (
  id: string,
  label: string,
  unit: BodyMeasurement['unit'] = 'lengthUnit',
): BodyMeasurement => ({ id, label, unit });

/** What a person may measure of themselves each day, in the usual order. */
export const BODY_MEASUREMENTS: readonly BodyMeasurement[] = [
  measurement('weight', 'Weight', 'weightUnit'),
  measurement('neck', 'Neck'),
  measurement('waist', 'Waist'),
  measurement('hips', 'Hips'),
  measurement('chest', 'Chest'),
  measurement('thighs', 'Thighs'),
  measurement('biceps', 'Biceps'),
  measurement('calves', 'Calves'),
  measurement('body_fat', 'Body Fat %', '%'),
  measurement('body_water', 'Body Water %', '%'),
];
