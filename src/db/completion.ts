import type { DateKey } from '@/domain/records';
import { completedMealsColumn, parseCompletedMeals } from '@/domain/wire';
import { deviceNowIso, serverNowIso } from './clock';
import { read, transaction, type Sql } from './connection';
import { writer } from './rows';

/** A mark that the server has still to hear of; pushes of the day don't carry it. */
export interface CompletionOp {
  id: number;
  date: DateKey;
  /** null: the whole day. */
  slot: number | null;
  completed: 0 | 1;
  at: string | null;
}
interface Marks {
  completed_at: string | null;
  completed_meals: string | null;
}

const write = writer('diary', 'date, user_id', [
  'date',
  'user_id',
  'completed_at',
  'completed_meals',
  'updated_at',
  'sync_status',
]);

async function mark(
  sql: Sql,
  date: DateKey,
  change: (marks: Marks, now: string) => Partial<Marks>,
): Promise<Marks> {
  const [stored = { completed_at: null, completed_meals: null }] = await sql.query<Marks>(
    'SELECT completed_at, completed_meals FROM diary WHERE user_id = 1 AND date = ?',
    [date],
  );
  const updated_at = deviceNowIso();
  const marks = { ...stored, ...change(stored, updated_at) };
  await sql.runAll([write([{ date, user_id: 1, ...marks, updated_at, sync_status: 'pending' }])]);
  return marks;
}

/** A phone alone has nobody to tell, unless its days were an account's: that may be back. */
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

/** The first time counts when the day is marked twice. With `queued` the server will hear of it. */
export const dbSetDiaryCompletion = (
  date: DateKey,
  completed: boolean,
  { queued = false } = {},
): Promise<string | null> =>
  transaction(async (sql) => {
    const { completed_at } = await mark(sql, date, (stored, now) => ({
      completed_at: completed ? (stored.completed_at ?? now) : null,
    }));
    await queue(sql, date, null, { completed, queued });
    return completed_at;
  });

/** Answers all complete meals of the day, ascending. */
export const dbSetMealCompletion = (
  date: DateKey,
  slot: number,
  completed: boolean,
  { queued = false } = {},
): Promise<number[]> =>
  transaction(async (sql) => {
    const { completed_meals } = await mark(sql, date, (stored) => {
      const others = parseCompletedMeals(stored.completed_meals).filter((one) => one !== slot);
      return { completed_meals: completedMealsColumn(completed ? [...others, slot] : others) };
    });
    await queue(sql, date, slot, { completed, queued });
    return parseCompletedMeals(completed_meals);
  });

/** In the order in which they were made. */
export const dbGetCompletionOps = (): Promise<CompletionOp[]> =>
  read((sql) =>
    sql.query('SELECT id, date, slot, completed, at FROM diary_completion_ops ORDER BY id'),
  );

export const dbDeleteCompletionOp = (id: number) =>
  transaction((sql) => sql.run('DELETE FROM diary_completion_ops WHERE id = ?', [id]));
