import { Hono } from 'hono';
import { HTTPException } from 'hono/http-exception';
import { visibilityOfNew } from '../catalogue';
import type { Context, Env } from '../context';
import {
  answerOf,
  readAll,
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
import { refusesPush } from '../push-refusals';
import { putReading } from '../scale-weight';
import type { Records } from '../records';
import type { RecordTable } from '../shapes';
import { currentStart } from '../starts';
import { clockOf, stamp, type Clock } from '../times';

type Row = Record<string, unknown>;
const rows = maybe(list(record));

/** A row without this field is no whole record, only a change of one. */
const NEEDED: Record<RecordTable, string> = {
  foods: 'name',
  meals: 'name',
  activity: 'date',
  fasts: 'start_at',
};

/**
 * Stores a record that a device sends. The device knows it by its server id or by its key. If both
 * are unknown here, the record is new.
 */
function pushRecord(records: Records, owner: number, row: Row, clock: Clock, visibility?: string) {
  const { client_id = null, server_id, created_at, updated_at, deleted_at } = row;
  // If another record has this id by now, the device's record gets a new one. It is then found by
  // this key.
  const key = row.client_key ?? (server_id ? `server:${server_id}` : undefined);
  // A device may delete its own copy of what it finds here, such as a running fast.
  const isOnlyTheirs = deleted_at && !server_id;
  const known =
    records.find(owner, server_id) ??
    records.known(owner, key) ??
    (isOnlyTheirs ? undefined : records.recognise(owner, { ...row, client_key: key }));
  // Of a deleted record a device only knows these times.
  const said = deleted_at ? { created_at, updated_at, deleted_at } : { deleted_at: null, ...row };
  if (known) {
    const { won, row: current } = records.change(owner, known.id, said, clock)!;
    const { id, updated_at: changed_at } = current;
    return { client_id, server_id: id, updated_at: changed_at, ...(!won && { row: current }) };
  }
  // A record that was on a server and is deleted is stored as deleted, so that other devices hear
  // of it. If only a change comes and there is no record, it was deleted before, so the change is
  // dropped.
  const isNews = deleted_at ? server_id : NEEDED[records.table] in row;
  if (!isNews) return { client_id, server_id: null };
  const made = { ...said, client_key: key };
  const { id, ...stored } = records.create(owner, made, clock, { visibility, id: server_id });
  if (client_id && created_at) records.remember(owner, `export:${client_id}:${created_at}`, id);
  return { client_id, server_id: id, updated_at: stored.updated_at };
}

/** Push and pull, for devices that have a copy of the data. */
export function sync(context: Context) {
  const { records, days, settings, wellness, chat, sql, faults } = context;
  const pushItem =
    (table: 'foods' | 'meals') =>
    (...push: [owner: number, row: Row, clock: Clock]) =>
      pushRecord(records[table], ...push, visibilityOfNew(context, ...push));
  /** The order counts: a setting says who sees new foods, and days refer to foods and meals. */
  const tables: [string, (owner: number, row: Row, clock: Clock) => unknown][] = [
    [
      'settings',
      (owner, row, clock) => settings.put(owner, { ...row, ...readAll(row, { key: text }) }, clock),
    ],
    ['foods', pushItem('foods')],
    ['meals', pushItem('meals')],
    [
      'diary',
      (owner, row, clock) => {
        const { id, date: day } = days.save(owner, readAll(row, { date }).date, row, clock);
        return { client_id: row.client_id ?? null, server_id: id, date: day };
      },
    ],
    ['activity', (...push) => pushRecord(records.activity, ...push)],
    ['fasts', (...push) => pushRecord(records.fasts, ...push)],
    ['wellness', (...push) => putReading(context, ...push)],
    [
      'workouts',
      (owner, row, clock) => {
        const server_id = wellness.putWorkout(owner, row, clock);
        return { client_id: row.client_id ?? null, server_id };
      },
    ],
  ];

  /**
   * Stores all rows of a table. If one can't be stored, the whole table is refused, but not the
   * others.
   */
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
      const pushed = readAll(body, Object.fromEntries(tables.map(([name]) => [name, rows])));
      const answer = sql.write(() => {
        const clock = clockOf(sql.tick(), body.client_now, body.client_behind);
        const answers = tables.map(([name, push]) => [
          name,
          pushTable(name, () =>
            (pushed[name] ?? []).map((row) =>
              push(owner, row, { ...clock, seen: timeOf(row.seen) || 0 }),
            ),
          ),
        ]);
        const server_time = stamp(clock.now);
        return { ...Object.fromEntries(answers), start: currentStart(sql), server_time };
      });
      return c.json(answer);
    })
    .get('/pull', (c) => {
      const owner = c.get('owner');
      const since = timeOf(c.req.query('since') ?? '1970-01-01T00:00:00.000Z');
      if (Number.isNaN(since)) refuse('server.since');
      const answer = sql.write(() => {
        // The time is taken before reading, so that everything written from now on belongs to the
        // next pull.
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
          push_refused: refusesPush(context, owner),
          start: currentStart(sql),
          server_time,
        };
      });
      // If this machine's clock was set back, the server's time goes on from the last one that it
      // has sent.
      const clock_time = stamp(Math.max(Date.now(), Date.parse(answer.server_time)));
      return c.json({ ...answer, clock_time });
    });
}
