import {
  eachList,
  makeLists,
  type DayFields,
  type DayLists,
  type DeletedUuids,
  type ListEntry,
} from './records';

/** A day, or one change of it: both merge alike. */
export interface DayVersion extends DayLists, Omit<DayFields, 'notes'> {
  /** When each body stat was written; one without a time is older than all that have one. */
  body_stats_at?: Record<string, string>;
  /** Absent when this version says nothing about the notes. */
  notes?: string | null;
  notes_updated_at?: string | null;
  deleted_uuids: DeletedUuids;
}

/** To begin a change with: it says nothing yet. */
export const noChange = (): DayVersion => ({
  ...makeLists(() => []),
  body_stats: {},
  deleted_uuids: eachList(() => []),
});

const moment = (time?: string | null) => (time && Date.parse(time)) || 0;

/** An edited entry is newer than an unedited one, whatever the clock said when it was added. */
const later = (a: ListEntry, b: ListEntry) =>
  moment(a.updatedAt) - moment(b.updatedAt) || moment(a.addedAt) - moment(b.addedAt);

/** A moment right after the given one. For an entry that nobody has edited it is the earliest of all. */
export const justAfter = (time?: string): string => {
  const next = new Date(moment(time) + 1).toISOString();
  return time?.endsWith('Z') ? next : next.replace('Z', '+00:00');
};

/** Decides between two versions with the same time. All devices must choose the same one. */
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

/** Two notes that know nothing of each other, one below the other. To join them again changes nothing. */
export function bothNotes(first: Note, second: Note): string | null {
  if (!first || !second) return first || second || null;
  if (holds(first, second)) return first;
  return holds(second, first) ? second : `${first}\n${second}`;
}

/**
 * Two versions of a day made one. Neither the order in which versions arrive nor how often they do
 * changes what a day holds in the end, so devices that have heard the same changes agree.
 */
export function mergeDay(a: DayVersion, b: DayVersion): DayVersion {
  const deleted_uuids = eachList((list) => union(a.deleted_uuids[list], b.deleted_uuids[list]));
  const { notes, notes_updated_at } = mergeNotes(a, b);
  return {
    ...makeLists((list) => mergeEntries(a[list], b[list], deleted_uuids[list])),
    ...mergeBodyStats(a, b),
    ...(notes !== undefined && { notes, notes_updated_at }),
    deleted_uuids,
  };
}
