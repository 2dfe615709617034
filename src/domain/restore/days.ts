import {
  makeLists,
  type BodyStats,
  type DateKey,
  type DayContent,
  type DayListName,
  type DiaryDay,
  type ListEntry,
} from '../records';
import { fromJson, noteOrNull, parseCompletedMeals } from '../wire';
import { momentOf } from './known-again';

/** A day in an export. In early exports the lists are texts, and entries have no uuid. */
export interface ExportedDay extends Partial<Record<keyof DayContent, unknown>> {
  date: DateKey;
  bodyStats?: unknown;
  completed_at?: string | null;
  updated_at?: string;
}

/** The day as it is now, before the export is restored. */
export type DayThere = Pick<DiaryDay, keyof DayContent>;

/** What an export adds to a day. */
export type Addition = DayContent;

const SEEDS = [0x811c9dc5, 0x01000193, 0x9e3779b9, 0x85ebca6b];

/** Makes a uuid from a text. It is always the same, so that restoring twice adds nothing. */
export function uuidFrom(text: string): string {
  const parts = SEEDS.map((seed) => {
    let hash = seed;
    for (let at = 0; at < text.length; at++) {
      hash = Math.imul(hash ^ text.charCodeAt(at), 0x01000193 + 2 * (seed & 0xff));
      hash ^= hash >>> 15;
    }
    return (hash >>> 0).toString(16).padStart(8, '0');
  });
  return parts.join('').replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-$2-$3-$4-$5');
}

const isLater = (one: ListEntry, other: ListEntry) =>
  momentOf(one.updatedAt) > momentOf(other.updatedAt);

/**
 * Returns what a day lacks of an exported one, or has only in an earlier version. Returns null if
 * there is nothing. An entry that was deleted comes back with a new uuid, because all devices still
 * delete the old one.
 */
export function additionOf(
  day: ExportedDay,
  there: DayThere | undefined,
  isDeleted: (uuid: string) => boolean,
): Addition | null {
  function missing(list: DayListName): ListEntry[] {
    const byUuid = new Map(there?.[list].map((entry) => [entry.uuid, entry]));
    return fromJson<ListEntry[]>(day[list], []).flatMap((entry, place) => {
      // Early exports may contain null in place of an entry.
      if (typeof entry !== 'object' || !entry) return [];
      let uuid = String(entry.uuid || uuidFrom(JSON.stringify([day.date, place, entry])));
      while (isDeleted(uuid)) uuid = uuidFrom(uuid);
      const known = byUuid.get(uuid);
      return known && !isLater(entry, known) ? [] : [{ ...entry, uuid }];
    });
  }
  const stats = Object.entries(fromJson<BodyStats>(day.body_stats ?? day.bodyStats, {}));
  const marked = new Set(there?.completed_meals);
  const addition: Addition = {
    ...makeLists(missing),
    body_stats: Object.fromEntries(
      stats.filter(([name, value]) => value != null && (there?.body_stats[name] ?? null) === null),
    ),
    notes: there?.notes ? null : noteOrNull(day.notes),
    completed_at: there?.completed_at ? null : day.completed_at || null,
    completed_meals: parseCompletedMeals(day.completed_meals).filter((slot) => !marked.has(slot)),
  };
  const isNothing = Object.values(addition).every(
    (part) => part === null || (typeof part === 'object' && !Object.keys(part).length),
  );
  return isNothing ? null : addition;
}
