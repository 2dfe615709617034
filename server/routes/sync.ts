import { Hono } from 'hono';
import { HTTPException } from 'hono/http-exception';
import { visibilityOfNew } from '../catalogue';
import type { Context, Env } from '../context';
import {
  answerOf,
  all,
  bodyOf,
  date,
  list,
  maybe,
  record,
  refuse,
  refuseWith,
  text,
  timeOf,
} from '../input';
import { putReading } from '../mirror-weight';
import type { Records } from '../records';
import { clockOf, stamp, type Clock } from '../times';

type Row = Record<string, unknown>;
const rows = maybe(list(record));

/** A row that the device knows by its server id, else by its key; else a new one. */
function pushRecord(records: Records, owner: number, row: Row, clock: Clock, visibility?: string) {
  const { client_id = null, server_id } = row;
  // An id that this server never gave comes from a copy of it that is gone: remembered like a key.
  const key = row.client_key ?? (server_id ? `server:${server_id}` : undefined);
  const id = (records.find(owner, server_id) ?? records.known(owner, key))?.id;
  if (id) {
    const { won, row: kept } = records.change(owner, id, { deleted_at: null, ...row }, clock)!;
    return { client_id, server_id: id, ...(!won && { row: kept }) };
  }
  if (row.deleted_at) return { client_id, server_id: null };
  const created = records.create(owner, { ...row, client_key: key }, clock, visibility);
  return { client_id, server_id: created.id };
}

/** Up and down for devices that keep a copy of their own. */
export function sync(context: Context) {
  const { records, days, settings, wellness, chat, sql, faults } = context;
  const pushItem =
    (table: 'foods' | 'meals') =>
    (...push: [owner: number, row: Row, clock: Clock]) =>
      pushRecord(records[table], ...push, visibilityOfNew(context, ...push));
  /** In this order: a setting says who sees new foods, and days refer to foods and meals. */
  const tables: [string, (owner: number, row: Row, clock: Clock) => unknown][] = [
    [
      'settings',
      (owner, row, clock) => settings.put(owner, { ...row, ...all(row, { key: text }) }, clock),
    ],
    ['foods', pushItem('foods')],
    ['meals', pushItem('meals')],
    [
      'diary',
      (owner, row, clock) => {
        const { id, date: day } = days.save(owner, all(row, { date }).date, row, clock);
        return { client_id: row.client_id ?? null, server_id: id, date: day };
      },
    ],
    ['activity', (...push) => pushRecord(records.activity, ...push)],
    ['fasts', (...push) => pushRecord(records.fasts, ...push)],
    ['wellness', (...push) => putReading(context, ...push)],
    [
      'workouts',
      (owner, row, { now }) => {
        const server_id = wellness.putWorkout(owner, row, now);
        return { client_id: row.client_id ?? null, server_id };
      },
    ],
  ];

  /** A table with a row that can't be kept is refused as a whole; the others go on. */
  function pushTable(name: string, push: () => unknown[]) {
    try {
      const refusal = faults?.refusalOf(name);
      if (refusal) refuseWith(refusal);
      return sql.write(push);
    } catch (error) {
      if (error instanceof HTTPException) return answerOf(error);
      throw error;
    }
  }

  return new Hono<Env>()
    .post('/push', async (c) => {
      const [owner, body] = [c.get('owner'), await bodyOf(c)];
      const pushed = all(body, Object.fromEntries(tables.map(([name]) => [name, rows])));
      const answer = sql.write(() => {
        const clock = clockOf(sql.tick(), body.client_now);
        const answers = tables.map(([name, push]) => [
          name,
          pushTable(name, () => (pushed[name] ?? []).map((row) => push(owner, row, clock))),
        ]);
        return { ...Object.fromEntries(answers), server_time: stamp(clock.now) };
      });
      return c.json(answer);
    })
    .get('/pull', (c) => {
      const owner = c.get('owner');
      const since = timeOf(c.req.query('since') ?? '1970-01-01T00:00:00.000Z');
      if (Number.isNaN(since)) refuse('server.since');
      const answer = sql.write(() => {
        // Fixed before reading: what is written from now on belongs to the next pull.
        const server_time = stamp(sql.tick());
        return {
          foods: records.foods.changedSince(owner, since),
          meals: records.meals.changedSince(owner, since),
          diary: days.changedSince(owner, since),
          diary_tombstones: days.tombstonesSince(owner, since),
          settings: settings.changedSince(owner, since),
          activity: records.activity.changedSince(owner, since),
          fasts: records.fasts.changedSince(owner, since),
          ...wellness.changedSince(owner, since),
          chat_history: chat.since(owner, since),
          server_time,
        };
      });
      return c.json({ ...answer, clock_time: stamp(Date.now()) });
    });
}
