import { editTimes, greater, mergeEntry, moment, type DatedEntry } from './merge-entry';
import {
  eachList,
  makeLists,
  type BodyStats,
  type DayFields,
  type DayListName,
  type DayLists,
  type DayTimes,
  type DeletedUuids,
  type ListEntry,
} from './records';

/**
 * The fields of a change. Those that it says nothing about are undefined, but none may be left out:
 * wherever a day travels, the compiler then asks for a new field.
 */
export type ChangedFields = { [Name in keyof DayFields]: DayFields[Name] | undefined };

/** A day, or one change of it. Both are merged in the same way. */
export interface DayVersion extends DayLists, ChangedFields, DayTimes {
  body_stats: BodyStats;
  deleted_uuids: DeletedUuids;
}

/** Returns a change that changes nothing, to be filled in. */
export const noChange = (): DayVersion => ({
  ...makeLists(() => []),
  edited_at: undefined,
  body_stats: {},
  body_stats_at: undefined,
  notes: undefined,
  notes_updated_at: undefined,
  deleted_uuids: eachList(() => []),
});

const union = (a: string[], b: string[]) => [...new Set([...a, ...b])];

function mergeEntries(a: DatedEntry[], b: DatedEntry[], deleted: string[]): DatedEntry[] {
  const merged = new Map<string, DatedEntry>();
  for (const one of [...a, ...b]) {
    const known = merged.get(one.entry.uuid);
    merged.set(one.entry.uuid, known ? mergeEntry(known, one) : one);
  }
  for (const uuid of deleted) merged.delete(uuid);
  return [...merged.values()].sort(
    (one, other) => moment(one.entry.addedAt) - moment(other.entry.addedAt),
  );
}

const datedEntries = (day: DayVersion, list: DayListName): DatedEntry[] =>
  day[list].map((entry: ListEntry) => ({ entry, edited: day.edited_at?.[entry.uuid] }));

function mergeBodyStats(a: DayVersion, b: DayVersion) {
  const time = (day: DayVersion, key: string) => moment(day.body_stats_at?.[key]);
  const winners = union(Object.keys(a.body_stats), Object.keys(b.body_stats)).map((key) => {
    if (!(key in b.body_stats)) return [key, a] as const;
    if (!(key in a.body_stats)) return [key, b] as const;
    const order = time(a, key) - time(b, key) || greater(a.body_stats[key], b.body_stats[key]);
    return [key, order > 0 ? a : b] as const;
  });
  return {
    body_stats: Object.fromEntries(winners.map(([key, day]) => [key, day.body_stats[key]!])),
    body_stats_at: Object.fromEntries(
      winners.flatMap(([key, day]) => {
        const at = day.body_stats_at?.[key];
        return at ? [[key, at]] : [];
      }),
    ),
  };
}

function mergeNotes(a: DayVersion, b: DayVersion) {
  if (b.notes === undefined) return a;
  if (a.notes === undefined) return b;
  const order =
    moment(a.notes_updated_at) - moment(b.notes_updated_at) || greater(a.notes, b.notes);
  return order > 0 ? a : b;
}

type Note = string | null | undefined;
const holds = (one: string, other: string) => `\n${one}\n`.includes(`\n${other}\n`);

/**
 * Joins two notes that were written independently, one below the other. Joining them again changes
 * nothing.
 */
export function bothNotes(first: Note, second: Note): string | null {
  if (!first || !second) return first || second || null;
  if (holds(first, second)) return first;
  return holds(second, first) ? second : `${first}\n${second}`;
}

/**
 * Merges two versions of a day. The result doesn't depend on the order in which versions arrive, or
 * on how often they do. So devices that have received the same changes agree.
 */
export function mergeDay(a: DayVersion, b: DayVersion): DayVersion {
  const deleted_uuids = eachList((list) => union(a.deleted_uuids[list], b.deleted_uuids[list]));
  const { notes, notes_updated_at } = mergeNotes(a, b);
  const merged = eachList((list) =>
    mergeEntries(datedEntries(a, list), datedEntries(b, list), deleted_uuids[list]),
  );
  return {
    ...makeLists((list) => merged[list].map(({ entry }) => entry)),
    edited_at: editTimes(Object.values(merged).flat()),
    ...mergeBodyStats(a, b),
    notes,
    notes_updated_at,
    deleted_uuids,
  };
}
