import type { DateKey } from '@/domain/records';
import { completedMealsColumn, fromJson, parseCompletedMeals } from '@/domain/wire';
import { serverNowIso } from '@/platform/server-clock';
import { read, transaction, type Sql } from './connection';
import { writer } from './rows';

/** A mark that the server doesn't have yet. Marks are sent separately from their day. */
export interface CompletionOp {
  id: number;
  date: DateKey;
  /** Null for the whole day. */
  slot: number | null;
  completed: 0 | 1;
  at: string | null;
}
interface Marks {
  completed_at: string | null;
  completed_meals: string | null;
  /** When the day and its meals were last marked, by "day" or the number of the meal. */
  marked_at: string | null;
}

const write = writer('diary', 'date, user_id', [
  'date',
  'user_id',
  'completed_at',
  'completed_meals',
  'marked_at',
  'updated_at',
  'sync_status',
]);

async function mark(
  sql: Sql,
  date: DateKey,
  name: string | number,
  change: (marks: Marks, now: string) => Partial<Marks>,
): Promise<Marks> {
  const nothing = { completed_at: null, completed_meals: null, marked_at: null };
  const [stored = nothing] = await sql.query<Marks>(
    'SELECT completed_at, completed_meals, marked_at FROM diary WHERE user_id = 1 AND date = ?',
    [date],
  );
  const updated_at = serverNowIso();
  const marked_at = JSON.stringify({ ...fromJson(stored.marked_at, {}), [name]: updated_at });
  const marks = { ...stored, marked_at, ...change(stored, updated_at) };
  await sql.runAll([write([{ date, user_id: 1, ...marks, updated_at, sync_status: 'pending' }])]);
  return marks;
}

/**
 * Puts a mark into the queue for the server. A phone alone does so only if its data once belonged
 * to an account, because the person may return to it.
 */
const queue = (
  sql: Sql,
  date: DateKey,
  slot: number | null,
  { completed, queued }: { completed: boolean; queued: boolean },
) =>
  sql.run(
    `INSERT INTO diary_completion_ops (date, slot, completed, at)
     SELECT ?, ?, ?, ? WHERE ? OR EXISTS
       (SELECT 1 FROM sync_meta WHERE key = 'account' AND iif(json_valid(value), value ->> '$.u', 0))`,
    [date, slot, completed ? 1 : 0, serverNowIso(), queued ? 1 : 0],
  );

/**
 * Marks a day as complete or not. If it is marked twice, the first time counts. With `queued` the
 * mark is sent to the server.
 */
export const dbSetDiaryCompletion = (
  date: DateKey,
  completed: boolean,
  { queued = false } = {},
): Promise<string | null> =>
  transaction(async (sql) => {
    const { completed_at } = await mark(sql, date, 'day', (stored, now) => ({
      completed_at: completed ? (stored.completed_at ?? now) : null,
    }));
    await queue(sql, date, null, { completed, queued });
    return completed_at;
  });

/** Returns the day's completed meals in ascending order. */
export const dbSetMealCompletion = (
  date: DateKey,
  slot: number,
  completed: boolean,
  { queued = false } = {},
): Promise<number[]> =>
  transaction(async (sql) => {
    const { completed_meals } = await mark(sql, date, slot, (stored) => {
      const otherMeals = parseCompletedMeals(stored.completed_meals).filter((one) => one !== slot);
      return {
        completed_meals: completedMealsColumn(completed ? [...otherMeals, slot] : otherMeals),
      };
    });
    await queue(sql, date, slot, { completed, queued });
    return parseCompletedMeals(completed_meals);
  });

/** Puts the marks of all days into the queue, because the sync of a day doesn't include them. */
export const queueMarks = (sql: Sql, { onlyComplete = false } = {}) =>
  sql.run(
    `INSERT INTO diary_completion_ops (date, slot, completed, at)
     SELECT date, nullif(name, 'day'), max(done), coalesce(max(marked), max(since)) FROM (
       SELECT date, key AS name, 0 AS done, value AS marked, NULL AS since
       FROM diary, json_each(coalesce(marked_at, '{}'))
       UNION ALL
       SELECT date, 'day', 1, NULL, completed_at FROM diary WHERE completed_at IS NOT NULL
       UNION ALL
       SELECT date, CAST(slots.value AS TEXT), 1, NULL, diary.updated_at
       FROM diary, json_each(iif(json_valid(completed_meals), completed_meals, '[]')) AS slots
     ) GROUP BY date, name ${onlyComplete ? 'HAVING max(done)' : ''}`,
  );

/** Returns the marks in the order in which they were made. */
export const dbGetCompletionOps = (): Promise<CompletionOp[]> =>
  read((sql) =>
    sql.query('SELECT id, date, slot, completed, at FROM diary_completion_ops ORDER BY id'),
  );

export const dbDeleteCompletionOp = (id: number) =>
  transaction((sql) => sql.run('DELETE FROM diary_completion_ops WHERE id = ?', [id]));
