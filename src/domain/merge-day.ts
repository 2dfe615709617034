import type { BodyStats, DeletedUuids, DiaryItem, WaterLog } from './records';

/** A day, or one change of it: both merge alike. */
export interface DayVersion {
  items: DiaryItem[];
  water: WaterLog[];
  /** null or the empty text: taken away. */
  body_stats: BodyStats;
  /** When each body stat was written; one without a time is older than all that have one. */
  body_stats_at?: Record<string, string>;
  /** Absent when this version says nothing about the notes. */
  notes?: string | null;
  notes_updated_at?: string | null;
  deleted_uuids: DeletedUuids;
}

interface Entry {
  uuid: string;
  addedAt?: string;
  updatedAt?: string;
}

const moment = (time?: string | null) => (time && Date.parse(time)) || 0;

/** An edited entry is newer than an unedited one, whatever the clock said when it was added. */
const later = (a: Entry, b: Entry) =>
  moment(a.updatedAt) - moment(b.updatedAt) || moment(a.addedAt) - moment(b.addedAt);

/** By the same clock as the time given; the earliest of all for an entry that nobody has edited. */
export const justAfter = (time?: string): string => {
  const next = new Date(moment(time) + 1).toISOString();
  return time?.endsWith('Z') ? next : next.replace('Z', '+00:00');
};

/** Versions as old as each other must still have one winner, the same on every device. */
const greater = (a: unknown, b: unknown) =>
  JSON.stringify(a ?? null) > JSON.stringify(b ?? null) ? 1 : -1;

const union = (a: string[], b: string[]) => [...new Set([...a, ...b])];

function mergeEntries<Kind extends Entry>(a: Kind[], b: Kind[], deleted: string[]): Kind[] {
  const merged = new Map<string, Kind>();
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

/**
 * Two versions of a day made one. Neither the order in which versions arrive nor how often they do
 * changes what a day holds in the end, so devices that have heard the same changes agree.
 */
export function mergeDay(a: DayVersion, b: DayVersion): DayVersion {
  const deleted_uuids = {
    items: union(a.deleted_uuids.items, b.deleted_uuids.items),
    water: union(a.deleted_uuids.water, b.deleted_uuids.water),
  };
  const { notes, notes_updated_at } = mergeNotes(a, b);
  return {
    items: mergeEntries(a.items, b.items, deleted_uuids.items),
    water: mergeEntries(a.water, b.water, deleted_uuids.water),
    ...mergeBodyStats(a, b),
    ...(notes !== undefined && { notes, notes_updated_at }),
    deleted_uuids,
  };
}
