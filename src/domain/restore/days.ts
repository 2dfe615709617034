import type { BodyStats, DateKey, DiaryItem, WaterLog } from '../records';
import { fromJson, noteOrNull, parseCompletedMeals } from '../wire';
import { momentOf } from './known-again';

/** A day of an export. Early ones hold their lists as text, and entries without a uuid. */
export interface ExportedDay {
  date: DateKey;
  items?: unknown;
  water?: unknown;
  body_stats?: unknown;
  bodyStats?: unknown;
  notes?: unknown;
  completed_at?: string | null;
  completed_meals?: unknown;
  updated_at?: string;
}

/** The day as it is where the export comes back to. */
export interface DayThere {
  items: readonly DiaryItem[];
  water: readonly WaterLog[];
  body_stats: BodyStats;
  notes?: string | null;
  completed_at?: string | null;
  completed_meals?: readonly number[];
}

/** What an export adds to a day. */
export interface Addition {
  items: DiaryItem[];
  water: WaterLog[];
  body_stats: BodyStats;
  notes: string | null;
  completed_at: string | null;
  completed_meals: number[];
}

const SEEDS = [0x811c9dc5, 0x01000193, 0x9e3779b9, 0x85ebca6b];

/** The same every time, so that restoring twice adds nothing. */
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

interface Entry {
  uuid: string;
  addedAt?: string;
  updatedAt?: string;
}
const isLater = (one: Entry, other: Entry) => momentOf(one.updatedAt) > momentOf(other.updatedAt);

/**
 * What of an exported day isn't there, or only in an earlier version; null when that is nothing. An
 * entry that was deleted comes back under another name, for every device still takes away the old one.
 */
export function additionOf(
  day: ExportedDay,
  there: DayThere | undefined,
  isDeleted: (uuid: string) => boolean,
): Addition | null {
  function missing<Kind extends Entry>(exported: unknown, known: readonly Kind[] = []): Kind[] {
    const byUuid = new Map(known.map((entry) => [entry.uuid, entry]));
    return fromJson<Kind[]>(exported, []).flatMap((entry, place) => {
      // Nothing stands for an entry that isn't there.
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
    items: missing(day.items, there?.items),
    water: missing(day.water, there?.water),
    body_stats: Object.fromEntries(
      stats.filter(([name, value]) => value != null && (there?.body_stats[name] ?? null) === null),
    ),
    notes: there?.notes ? null : noteOrNull(day.notes),
    completed_at: there?.completed_at ? null : day.completed_at || null,
    completed_meals: parseCompletedMeals(day.completed_meals).filter((slot) => !marked.has(slot)),
  };
  const isNothing = Object.values(addition).every(
    (part) => part === null || !Object.keys(part).length,
  );
  return isNothing ? null : addition;
}
