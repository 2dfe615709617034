/*
 * Answers requests for measurements from the phone's own database, under the same paths as a
 * server. Handlers that cover a range take it from `daysAsked` and so share its defaults.
 */
import { dbGetLatestWellness, dbGetWellness, dbGetWellnessGrouped, dbGetWorkouts } from '@/db';
import { addDays, localDateStr } from '@/domain/dates';
import type { DateKey } from '@/domain/records';
import { now } from '@/platform/clock';
import { computeAdaptiveTdeeLocal } from './estimate';
import type { Paths } from './paths';

/** The sources of the energy that a day burned. The first one with a value counts. */
const BURN_SOURCES = ['garmin', 'health_connect', 'fitbit'];

const today = () => localDateStr(now());

/**
 * A single `date` takes precedence over `from` and `to`. Without any of them the range is today
 * and the 30 days before. Empty parameters count as absent.
 */
function daysAsked(query: URLSearchParams): [from: DateKey, to: DateKey] {
  const date = query.get('date');
  const from = date || query.get('from') || addDays(today(), -30);
  return [from, date || query.get('to') || today()];
}

const dataOf =
  (...sources: string[]): Paths[string] =>
  ({ query }) =>
    dbGetWellnessGrouped(...daysAsked(query), sources);

/** Answers questions about measurements from the phone's database. */
export const phoneWellness: Paths = {
  async 'GET /api/wellness/latest'({ query }) {
    const metric = query.get('metric');
    return metric ? dbGetLatestWellness(metric) : null;
  },
  /** Returns the value of the day before, because that day is over. */
  async 'GET /api/wellness/calories-out'({ query }) {
    const date = addDays(query.get('date') || today(), -1);
    const burned = (await dbGetWellness(date, date, BURN_SOURCES)).filter(
      ({ metric_type }) => metric_type === 'calories_out',
    );
    // Goes through the sources in order of preference, not in the order of the rows. If only
    // Fitbit and Health Connect have a reading, Health Connect's is taken. A reading of 0 counts
    // too.
    const reading = BURN_SOURCES.map((name) => burned.find(({ source }) => source === name)).find(
      Boolean,
    );
    return { calories_out: reading?.value ?? null, source: reading?.source ?? null, date };
  },
  'GET /api/wellness/fitbit/data': dataOf('fitbit', 'health_connect'),
  'GET /api/wellness/fitbit/workouts': ({ query }) => dbGetWorkouts(...daysAsked(query)),
  'GET /api/wellness/garmin/data': dataOf('garmin'),
  'GET /api/wellness/withings/data': dataOf('withings'),
  'GET /api/goals/adaptive-tdee': () => computeAdaptiveTdeeLocal(),
};
