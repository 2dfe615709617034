import type { LocalId, RowId, ServerId } from '../ids';
import { noChange, type DayVersion } from '../merge-day';
import {
  eachList,
  makeLists,
  type BodyStats,
  type DateKey,
  type DayContent,
  type DayTimes,
  type DeletedUuids,
  type DiaryDay,
  type EditTimes,
  type ListEntry,
} from '../records';
import { fromJson, toJson, type Cell } from './json';
import type { RowState } from './push';

type DatedContent = DayContent & DayTimes;
/** A day as the server sends it, or as it is stored in the database. */
export interface WireDay extends Partial<{
  [Part in keyof DatedContent]: DatedContent[Part] | string | null;
}> {
  id?: RowId;
  date: DateKey;
  /**
   * When the day and its meals were last marked as complete or not, by "day" or the number of the
   * meal.
   */
  marked_at?: Record<string, string> | string | null;
  updated_at?: string;
  deleted_at?: string | null;
  _unread?: boolean;
}
/** The parts of a day that the database stores as JSON. */
type JsonParts = {
  [
    Part in keyof DatedContent as NonNullable<DatedContent[Part]> extends object ? Part : never
  ]: DatedContent[Part];
};

const MEAL_SLOTS = 32;

export const parseCompletedMeals = (stored: unknown): number[] =>
  fromJson<number[]>(stored, []).filter(
    (slot) => Number.isInteger(slot) && slot >= 0 && slot < MEAL_SLOTS,
  );

export const completedMealsColumn = (slots: Iterable<number>): string | null => {
  const known = [...new Set(slots)].sort((a, b) => a - b);
  return known.length ? JSON.stringify(known) : null;
};

export const noteOrNull = (notes: unknown): string | null =>
  typeof notes === 'string' && notes.trim() ? notes : null;

const parse = (day: WireDay): JsonParts => ({
  ...makeLists((list) => fromJson<ListEntry[]>(day[list], [])),
  edited_at: fromJson<Record<string, EditTimes>>(day.edited_at, {}),
  body_stats: fromJson<BodyStats>(day.body_stats, {}),
  body_stats_at: fromJson<Record<string, string>>(day.body_stats_at, {}),
  completed_meals: parseCompletedMeals(day.completed_meals),
});
export const dayFromWire = (day: WireDay): DiaryDay => ({
  ...day,
  ...parse(day),
  notes: day.notes ?? '',
});

/** Returns the columns of `diary` for a day from the server. */
export function dayColumns(day: WireDay) {
  const body_stats = toJson(day.body_stats, {});
  return {
    date: day.date,
    ...eachList((list) => toJson(day[list], [])),
    edited_at: toJson(day.edited_at, {}),
    body_stats,
    /** The measurements that the server has. Only what differs from them is sent. */
    heard_body_stats: body_stats as string | null,
    body_stats_at: toJson(day.body_stats_at, {}),
    notes: noteOrNull(day.notes),
    notes_updated_at: day.notes_updated_at || null,
    completed_at: day.completed_at || null,
    completed_meals: completedMealsColumn(parseCompletedMeals(day.completed_meals)),
    marked_at: toJson(day.marked_at, {}),
  } satisfies Record<keyof DatedContent, Cell> & Record<string, Cell>;
}
type DayColumns = ReturnType<typeof dayColumns>;
export const DAY_COLUMNS = Object.keys(dayColumns({ date: '' })) as (keyof DayColumns)[];
export type DayRow = RowState &
  DayColumns & {
    /** 1 if the note has to be sent. 2 if it has to be added below the one that the server may have. */
    notes_dirty: 0 | 1 | 2 | null;
  };

/** Returns the measurements that have changed. Deleted ones are null. */
export function changedStats(before: unknown, after: unknown): BodyStats {
  const heard = fromJson<BodyStats>(before, {});
  const now = fromJson<BodyStats>(after, {});
  const names = Object.keys({ ...heard, ...now });
  const isChanged = (name: string) => (now[name] ?? null) !== (heard[name] ?? null);
  // A weight goes with its unit, because another device may have sent one in pounds meanwhile.
  const goes = (name: string) => isChanged(name) || (name === 'weight_unit' && isChanged('weight'));
  return Object.fromEntries(names.filter(goes).map((name) => [name, now[name] ?? null]));
}

/**
 * Returns the measurements that the server doesn't have yet, grouped by when they were written, the
 * oldest first. A later change of something else on that day doesn't make them newer.
 */
export function unsentBodyStats(row: StatsRow): [at: string, stats: BodyStats][] {
  const times = fromJson<Record<string, string>>(row.body_stats_at, {});
  const unsent = new Map<string, BodyStats>();
  for (const [name, value] of Object.entries(changedStats(row.heard_body_stats, row.body_stats))) {
    const at = times[name] ?? row.updated_at;
    unsent.set(at, { ...unsent.get(at), [name]: value });
  }
  return [...unsent].sort(([one], [other]) => (one < other ? -1 : 1));
}
type StatsRow = Pick<DayRow, 'body_stats' | 'heard_body_stats' | 'body_stats_at' | 'updated_at'>;

interface DayPush extends Omit<DayVersion, 'body_stats_at'> {
  client_id: LocalId | null;
  server_id: ServerId | null;
  date: DateKey;
  updated_at: string;
  deleted_at: string | null;
}

/**
 * Returns what is sent for a day: one row, and another one for each earlier time at which something
 * was measured.
 */
export function dayToPush(
  row: DayRow,
  deleted_uuids: DeletedUuids,
  keepsNotes: boolean,
): DayPush[] {
  const { date, deleted_at } = row;
  const unsent = unsentBodyStats(row);
  const [updated_at, body_stats] = unsent.pop() ?? [row.updated_at, {}];
  // An empty note would count as one that was deleted just now, so it isn't always sent.
  const isNoted = row.notes_dirty || (!keepsNotes && (row.notes || row.notes_updated_at));
  return [
    ...unsent.map(([at, earlier]) => ({ ...dayOnly(date, at), body_stats: earlier })),
    {
      client_id: row.id,
      server_id: row.server_id,
      date,
      ...makeLists((list) => fromJson<ListEntry[]>(row[list], [])),
      edited_at: fromJson<Record<string, EditTimes>>(row.edited_at, {}),
      body_stats,
      notes: isNoted ? (row.notes ?? '') : undefined,
      notes_updated_at: isNoted ? row.notes_updated_at : undefined,
      ...(row.notes_dirty === 2 && { notes_added: true }),
      deleted_uuids,
      updated_at,
      deleted_at,
    },
  ];
}

/** Returns a row for a day that changes nothing yet. */
const dayOnly = (date: DateKey, updated_at: string): DayPush => ({
  client_id: null,
  server_id: null,
  date,
  ...noChange(),
  updated_at,
  deleted_at: null,
});

/** Returns what is sent for a day on which entries were deleted and nothing else has changed. */
export const deletionsToPush = (date: DateKey, deleted_uuids: DeletedUuids, now: string) => ({
  ...dayOnly(date, now),
  deleted_uuids,
});
