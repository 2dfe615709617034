import { addDays, localDateStr, noonOf } from '@/domain/dates';
import type { DateKey } from '@/domain/records';
import { measured, recordedWorkout, type Maker } from './measured';
import { FIRST_ACCOUNT } from './person';
import type { Context } from '../../server/context';
import { all, date, maybe, refuseWith } from '../../server/input';
import { putReading } from '../../server/mirror-weight';
import { clockOf } from '../../server/times';

const HOUR = 3_600_000;
/** Fitbit answers for so many days an hour. */
const DAYS_PER_HOUR = 150;

/** Without accounts somebody uses the server who becomes its first account. */
export const personOf = (owner: number) => owner || FIRST_ACCOUNT;

const span = { date: maybe(date), from: maybe(date), to: maybe(date) };

/** The days that a body names, the latest first: should there be too many, those are missed most. */
export function daysIn(body: Record<string, unknown>): DateKey[] {
  const asked = all(body, span);
  const to = asked.date ?? asked.to ?? localDateStr(new Date());
  const from = asked.date ?? asked.from ?? to;
  const days: DateKey[] = [];
  for (let day = to; day >= from; day = addDays(day, -1))
    if (days.push(day) > 366) refuseWith('Ask for a year at most.');
  return days.length ? days : refuseWith('"from" must not lie after "to".');
}

/** How much of a day is over. */
function hourOf(day: DateKey): number {
  const now = new Date();
  const today = localDateStr(now);
  if (day === today) return now.getHours() + now.getMinutes() / 60;
  return day < today ? 24 : 0;
}

/** Brings what the makers know of a person who doesn't exist. */
export class WatchSync {
  /** When Fitbit was asked for a day, and for whom. */
  #asked: { owner: number; at: number }[] = [];

  constructor(readonly context: Context) {}

  /** Read after their end: asking for them again brings nothing new. */
  #completeDays(owner: number, maker: Maker): Set<DateKey> {
    const read = this.context.sql.all<{ date: DateKey; at: number }>(
      'SELECT date, max(changed_at) AS at FROM wellness WHERE owner = ? AND source = ? GROUP BY date',
      owner,
      maker,
    );
    const isOver = (day: DateKey, at: number) => at >= noonOf(day).getTime() + 12 * HOUR;
    return new Set(read.flatMap(({ date, at }) => (isOver(date, at) ? [date] : [])));
  }

  #withinLimit(owner: number, days: DateKey[]): DateKey[] {
    const complete = this.#completeDays(owner, 'fitbit');
    this.#asked = this.#asked.filter(({ at }) => at > Date.now() - HOUR);
    let left = DAYS_PER_HOUR - this.#asked.filter((one) => one.owner === owner).length;
    return days.filter((day) => {
      if (complete.has(day)) return true;
      if (left <= 0) return false;
      left -= 1;
      return this.#asked.push({ owner, at: Date.now() });
    });
  }

  /** Answers what was found on each day that could be read. */
  readings(owner: number, maker: Maker, days: DateKey[]) {
    const read = maker === 'fitbit' ? this.#withinLimit(owner, days) : days;
    const { sql } = this.context;
    return sql.write(() => {
      const clock = clockOf(sql.tick());
      return read.map((day) => {
        const metrics = measured(maker, personOf(owner), day, hourOf(day));
        for (const [metric_type, value] of Object.entries(metrics))
          putReading(this.context, owner, { date: day, source: maker, metric_type, value }, clock);
        return { day, metrics, count: Object.keys(metrics).length };
      });
    });
  }

  /** Answers how many there were. */
  workouts(owner: number, days: DateKey[]): number {
    const { sql, wellness } = this.context;
    return sql.write(() => {
      const now = sql.tick();
      return days.filter((day) => {
        const workout = recordedWorkout(personOf(owner), day, hourOf(day));
        if (!workout) return false;
        const midnight = noonOf(day).setHours(0, 0, 0, 0);
        const record = {
          source: 'fitbit',
          // With a slash in it, as ids of others may have one.
          source_id: `fitbit/${day}`,
          date: day,
          activity_type: workout.type,
          activity_name: workout.name,
          start_time: new Date(midnight + workout.from * 60_000).toISOString(),
          duration_ms: (workout.to - workout.from) * 60_000,
          distance_km: workout.km,
          calories: workout.kcal,
          avg_hr: workout.heartRate,
          max_hr: workout.maxHeartRate,
          steps: workout.steps,
          has_gps: workout.km ? 1 : 0,
        };
        return wellness.putWorkout(owner, record, now);
      }).length;
    });
  }
}
