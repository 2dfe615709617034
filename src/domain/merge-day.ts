import {
  eachList,
  makeLists,
  type BodyStats,
  type DayFields,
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
  body_stats: {},
  body_stats_at: undefined,
  notes: undefined,
  notes_updated_at: undefined,
  deleted_uuids: eachList(() => []),
});

const moment = (time?: string | null) => (time && Date.parse(time)) || 0;

/**
 * Compares two versions of an entry. An edited one is newer than one that was never edited,
 * whatever the clocks said.
 */
const later = (a: ListEntry, b: ListEntry) =>
  moment(a.updatedAt) - moment(b.updatedAt) || moment(a.addedAt) - moment(b.addedAt);

/**
 * Returns a time right after the given one. For an entry that was never edited it is the earliest
 * of all.
 */
export const justAfter = (time?: string): string => {
  const next = new Date(moment(time) + 1).toISOString();
  return time?.endsWith('Z') ? next : next.replace('Z', '+00:00');
};

/** Decides between two versions with the same time, in the same way on all devices. */
const greater = (a: unknown, b: unknown) =>
  JSON.stringify(a ?? null) > JSON.stringify(b ?? null) ? 1 : -1;

const union = (a: string[], b: string[]) => [...new Set([...a, ...b])];

function mergeEntries(a: ListEntry[], b: ListEntry[], deleted: string[]): ListEntry[] {
  const merged = new Map<string, ListEntry>();
  for (const entry of [...a, ...b]) {
    const known = merged.get(entry.uuid);
    const stays = known && (later(known, entry) || greater(known, entry)) > 0;
    if (!stays) merged.set(entry.uuid, entry);
  }
  for (const uuid of deleted) merged.delete(uuid);
  return [...merged.values()].sort((one, other) => moment(one.addedAt) - moment(other.addedAt));
}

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
  return {
    ...makeLists((list) => mergeEntries(a[list], b[list], deleted_uuids[list])),
    ...mergeBodyStats(a, b),
    notes,
    notes_updated_at,
    deleted_uuids,
  };
}
