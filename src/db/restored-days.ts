import { mergeDay, noChange } from '@/domain/merge-day';
import { makeLists, type DateKey, type DayContent, type DayTimes } from '@/domain/records';
import { additionOf, type Addition, type ExportedDay } from '@/domain/restore';
import { dayFromWire, type DayRow } from '@/domain/wire';
import { serverNowIso } from '@/platform/server-clock';
import { read, transaction, type Reader } from './connection';
import { DAYS, savedRow, writeDays } from './diary';
import { listed, readMany } from './rows';

/** What a backup adds to one day. */
export type DayAddition = Addition & Pick<ExportedDay, 'date' | 'updated_at'>;

async function additions(sql: Reader, days: ExportedDay[]) {
  const values = [listed(new Set(days.map(({ date }) => date)))];
  const where = 'user_id = 1 AND date IN (SELECT value FROM json_each(?))';
  const rows = await readMany<DayRow>(sql, {
    ...DAYS,
    where: `${where} AND deleted_at IS NULL`,
    values,
  });
  const stored = new Map(rows.map((row) => [row.date, row]));
  const buried = await sql.query<{ date: DateKey; uuid: string }>(
    `SELECT date, uuid FROM diary_tombstones WHERE ${where}`,
    values,
  );
  const gone = new Set(buried.map(({ date, uuid }) => `${date} ${uuid}`));
  return days.flatMap((day) => {
    const { date, updated_at } = day;
    const row = stored.get(date);
    const there = row && dayFromWire(row);
    const addition = additionOf(day, there, (uuid) => gone.has(`${date} ${uuid}`));
    return addition ? [{ addition: { ...addition, date, updated_at }, row, there }] : [];
  });
}

/** Returns what these days of a backup would add to those on the phone. */
export const dbMissingOfDays = (days: ExportedDay[]): Promise<DayAddition[]> =>
  read(async (sql) => (await additions(sql, days)).map(({ addition }) => addition));

/** Finds out whether the data belongs to an account, or once did, and whether the phone is alone now. */
const OWNER = `SELECT value ->> '$.u' AS account, value ->> '$.local' AS is_local FROM sync_meta
  WHERE key = 'account' AND json_valid(value)`;

/** Adds to each day what it lacks now. Each date may appear only once. */
export const dbAddToDays = (days: DayAddition[]) =>
  transaction(async (sql) => {
    const added = await additions(sql, days);
    const [owner] = await sql.query<{ account: unknown; is_local: unknown }>(OWNER);
    // A phone alone doesn't know what its server has, which may be newer than the backup.
    const isAlone = !owner?.account || !!owner.is_local;
    const now = serverNowIso();
    const timeOf = ({ updated_at }: DayAddition) => (isAlone && updated_at) || now;
    const rows = added.map(({ addition, row, there }) => {
      const merged = mergeDay(
        { ...noChange(), ...makeLists((list) => there?.[list] ?? []), edited_at: there?.edited_at },
        { ...noChange(), ...makeLists((list) => addition[list]) },
      );
      const day = {
        ...makeLists((list) => merged[list]),
        edited_at: merged.edited_at,
        body_stats: { ...there?.body_stats, ...addition.body_stats },
        notes: (addition.notes ?? there?.notes) || '',
        completed_at: addition.completed_at,
        completed_meals: addition.completed_meals,
      } satisfies DayContent & Partial<DayTimes>;
      return savedRow(addition.date, day, row, timeOf(addition));
    });
    const marks = added.flatMap(({ addition }) => {
      const { date, completed_at, completed_meals } = addition;
      return [
        ...(completed_at ? [[date, null, completed_at]] : []),
        ...completed_meals.map((slot) => [date, slot, timeOf(addition)]),
      ];
    });
    await sql.runAll([
      writeDays(rows),
      {
        // A phone alone has no server to send it to, unless the data once belonged to an account to
        // which it may return.
        statement: `INSERT INTO diary_completion_ops (date, slot, completed, at)
          SELECT value ->> 0, value ->> 1, 1, value ->> 2 FROM json_each(?)`,
        values: [JSON.stringify(owner?.account ? marks : [])],
      },
    ]);
  });
