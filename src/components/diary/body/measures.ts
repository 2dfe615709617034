import { settings } from '@/app/settings';
import { BODY_MEASUREMENTS, type BodyMeasurement } from '@/domain/body-measurements';
import { LENGTH_MEASUREMENTS } from '@/domain/body-stats';
import { inStoredOrder } from '@/domain/lists';
import type { Say } from '@/domain/text-key';

type UnitName = (unit: string) => string;

/** Values from a scale come before those that need a measuring tape. */
const MEASURES = [
  ...BODY_MEASUREMENTS.filter(({ id }) => !LENGTH_MEASUREMENTS.includes(id)),
  ...BODY_MEASUREMENTS.filter(({ id }) => LENGTH_MEASUREMENTS.includes(id)),
];

/** Returns the measurements as the person has sorted them, or else in the usual order. */
export const measuresInOrder = () =>
  inStoredOrder(MEASURES, settings.bodyStatsOrder.get(), ({ id }) => id);

/** Returns a label such as "Weight (kg)". `nameOf` returns a unit's name in the person's language. */
export const labelOf = ({ label, unit }: BodyMeasurement, say: Say, nameOf: UnitName) =>
  unit === '%' ? say(label) : `${say(label)} (${nameOf(settings[unit].get())})`;

/** The keys that a phone shows for a weight. Number keys have no space for "11 10". */
export const weightKeys = (unit: string) => (unit === 'st' ? 'text' : 'decimal');
