import { settings } from '@/app/settings';
import { BODY_MEASUREMENTS, type BodyMeasurement } from '@/domain/body-measurements';
import { LENGTH_MEASUREMENTS } from '@/domain/body-stats';

/** What is measured on a scale comes before what needs a tape. */
export const MEASURES = [
  ...BODY_MEASUREMENTS.filter(({ id }) => !LENGTH_MEASUREMENTS.includes(id)),
  ...BODY_MEASUREMENTS.filter(({ id }) => LENGTH_MEASUREMENTS.includes(id)),
];

/** "kg", "in" or "%", as the person has it. */
export const unitOf = ({ unit }: BodyMeasurement) => (unit === '%' ? unit : settings[unit].get());
export const labelOf = (measure: BodyMeasurement) =>
  measure.unit === '%' ? measure.label : `${measure.label} (${unitOf(measure)})`;
