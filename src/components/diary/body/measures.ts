import { settings } from '@/app/settings';
import { BODY_MEASUREMENTS, type BodyMeasurement } from '@/domain/body-measurements';
import { LENGTH_MEASUREMENTS } from '@/domain/body-stats';
import type { Say } from '@/domain/text-key';

type UnitName = (unit: string) => string;

/** What is measured on a scale comes before what needs a tape. */
export const MEASURES = [
  ...BODY_MEASUREMENTS.filter(({ id }) => !LENGTH_MEASUREMENTS.includes(id)),
  ...BODY_MEASUREMENTS.filter(({ id }) => LENGTH_MEASUREMENTS.includes(id)),
];

/** "Weight (kg)". `nameOf` gives a unit's name in the language in effect. */
export const labelOf = ({ label, unit }: BodyMeasurement, say: Say, nameOf: UnitName) =>
  unit === '%' ? say(label) : `${say(label)} (${nameOf(settings[unit].get())})`;
