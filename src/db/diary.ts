import { DayChanged } from '@/domain/day';
import {
  dayListNames,
  eachList,
  type BodyStats,
  type DateKey,
  type DeletedUuids,
  type DiaryDay,
  type DiaryWritePayload,
} from '@/domain/records';
import {
  DAY_COLUMNS,
  changedStats,
  completedMealsColumn,
  dayFromWire,
  fromJson,
  noteOrNull,
  parseCompletedMeals,
  unsentBodyStats,
  type DayRow,
} from '@/domain/wire';
import { serverNowIso } from '@/platform/server-clock';
import { read, transaction, type Reader, type Sql } from './connection';
import { enrichItems } from './enrich';
import { readMany, writer } from './rows';
import { tombstones } from './tombstones';

/** The columns that are read for a day, and those that can be long. */
export const DAYS = {
  table: 'diary',
  columns: ['id', 'server_id', 'notes_dirty', 'updated_at', ...DAY_COLUMNS].join(', '),
  long: [...dayListNames, 'notes'],
};

/** A day as it is stored on this phone. */
export interface LocalDay extends DiaryDay {
  /**
   * The changes that the server doesn't have yet, apart from entries. `at` is when the latest
   * measurement was changed.
   */
  unsent: { notes: boolean; body_stats: BodyStats; at?: string };
}

function dayFromRow(row: DayRow): LocalDay {
  const {
    heard_body_stats: _heard,
    body_stats_at: _written,
    marked_at: _marked,
    notes_dirty,
    ...day
  } = row;
  const [at, body_stats = {}] = unsentBodyStats(row).pop() ?? [];
  const unsent = { notes: notes_dirty === 1, body_stats, at };
  return { ...dayFromWire(day), unsent };
}

const rowOf = async (sql: Reader, date: DateKey) =>
  (
    await sql.query<DayRow>(`SELECT ${DAYS.columns} FROM diary WHERE user_id = 1 AND date = ?`, [
      date,
    ])
  )[0];

/** Returns a day with what the catalogue knows about its entries, or null if nothing was ever logged. */
async function dayIn(sql: Reader, date: DateKey): Promise<LocalDay | null> {
  const row = await rowOf(sql, date);
  if (!row) return null;
  const day = dayFromRow(row);
  return { ...day, items: await enrichItems(sql, day.items) };
}

export const dbGetDiaryDate = (date: DateKey) => read((sql) => dayIn(sql, date));

/**
 * Returns all days, or those since a date, the newest first. Their entries are returned as they are
 * stored.
 */
export const dbGetAllDiary = (since: DateKey = ''): Promise<LocalDay[]> =>
  read(async (sql) => {
    const rows = await readMany<DayRow>(sql, {
      ...DAYS,
      where: 'deleted_at IS NULL AND date >= ?',
      values: [since],
    });
    return rows.sort((a, b) => (a.date < b.date ? 1 : -1)).map(dayFromRow);
  });

/** Returns the highest number of a meal in which anything was ever eaten, or -1. */
export const dbLastMeal = (): Promise<number> =>
  read(async (sql) => {
    const [row] = await sql.query<{ last: number | null }>(
      `SELECT max(entry.value ->> 'meal') AS last
       FROM diary, json_each(iif(json_valid(items), items, '[]')) AS entry
       WHERE deleted_at IS NULL AND entry.type = 'object'`,
    );
    return row?.last ?? -1;
  });

/** Days from a backup also contain the marks of what is complete. */
export type SavedDay = Partial<Omit<DiaryWritePayload, 'deleted_uuids'>> & {
  deleted_uuids?: Partial<DeletedUuids>;
  completed_at?: string | null;
  completed_meals?: number[] | string | null;
};

export const writeDays = writer('diary', 'date, user_id', [
  // Only the sync may write this column, because it says what the server has.
  ...DAY_COLUMNS.filter((column) => column !== 'heard_body_stats'),
  'user_id',
  'notes_dirty',
  'updated_at',
  'deleted_at',
  'sync_status',
]);

/**
 * Makes the row for a day that is saved. It never removes the mark that the day or a meal is
 * complete. `writtenAt` is the time of measurements and notes that the day never had before. All
 * others are dated now, unless the day says when they were changed.
 */
export function savedRow(
  date: DateKey,
  day: SavedDay,
  stored: DayRow | undefined,
  writtenAt?: string,
) {
  const { body_stats = {} } = day;
  const notes = noteOrNull(day.notes);
  const noted = notes !== (stored?.notes ?? null);
  const now = serverNowIso();
  const measured = Object.keys(changedStats(stored?.body_stats, body_stats));
  const times = fromJson<Record<string, string>>(stored?.body_stats_at, {});
  const timeOf = (before?: string | null, changed?: string | null) =>
    changed ?? (before ? now : (writtenAt ?? now));
  const body_stats_at = {
    ...times,
    ...Object.fromEntries(
      measured.map((name) => [name, timeOf(times[name], day.body_stats_at?.[name])]),
    ),
  };
  const marks = [stored?.completed_meals, day.completed_meals].flatMap(parseCompletedMeals);
  return {
    date,
    user_id: 1,
    ...eachList((list) => JSON.stringify(day[list] ?? [])),
    edited_at: JSON.stringify(day.edited_at ?? fromJson(stored?.edited_at, {})),
    body_stats: JSON.stringify(body_stats),
    body_stats_at: JSON.stringify(body_stats_at),
    notes,
    notes_updated_at: noted
      ? timeOf(stored?.notes_updated_at, day.notes_updated_at)
      : (stored?.notes_updated_at ?? null),
    notes_dirty: stored?.notes_dirty || (noted ? 1 : 0),
    completed_at: day.completed_at || (stored?.completed_at ?? null),
    completed_meals: completedMealsColumn(marks),
    marked_at: stored?.marked_at ?? null,
    updated_at: serverNowIso(),
    deleted_at: null,
    sync_status: 'pending',
  };
}

async function saveDay(sql: Sql, date: DateKey, day: SavedDay): Promise<void> {
  const stored = await rowOf(sql, date);
  const { deleted_uuids, made_from } = day;
  if (made_from && made_from.updated_at !== stored?.updated_at) throw new DayChanged();
  const held = dayListNames.flatMap((list) => (day[list] ?? []).map(({ uuid }) => uuid));
  const row = savedRow(date, day, stored);
  await sql.runAll([writeDays([row]), ...tombstones(date, deleted_uuids, held)]);
}

export const dbSaveDiaryDate = (date: DateKey, day: SavedDay): Promise<LocalDay> =>
  transaction(async (sql) => {
    await saveDay(sql, date, day);
    return (await dayIn(sql, date))!;
  });

/**
 * Notes that the server has accepted these measurements of a day, which were changed at this time.
 * They aren't sent again, because somebody may have changed them there by now. Measurements that
 * have arrived from the server meanwhile stay as they are.
 */
export const dbBodyStatsHeard = (date: DateKey, told: BodyStats, at: string | undefined) =>
  transaction(async (sql) => {
    const row = await rowOf(sql, date);
    const times = fromJson<Record<string, string>>(row?.body_stats_at, {});
    const heard = Object.entries(told).filter(([name]) => times[name] === at);
    await sql.run(
      `UPDATE diary SET heard_body_stats = json_patch(coalesce(heard_body_stats, '{}'), ?)
       WHERE user_id = 1 AND date = ?`,
      [JSON.stringify(Object.fromEntries(heard)), date],
    );
  });
