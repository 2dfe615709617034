import type { RowId } from '@/domain/ids';
import { mergeDay, noChange, type DayVersion } from '@/domain/merge-day';
import { makeLists, type DateKey } from '@/domain/records';
import { dayFromWire, type WireDay } from '@/domain/wire';
import { isoTime, type DayEntry, type OutboxEntry, type Row, type Table } from './entries';

/* The changes that wait laid over what the server said. */

/** A queued day as one change of that day among others. */
export function changeOf({ day, at, note_at }: DayEntry): DayVersion {
  const { body_stats = {}, notes, deleted_uuids } = day;
  return {
    ...makeLists((list) => day[list] ?? []),
    body_stats,
    body_stats_at: Object.fromEntries(Object.keys(body_stats).map((key) => [key, isoTime(at)])),
    ...(note_at !== null && { notes, notes_updated_at: isoTime(note_at ?? at) }),
    deleted_uuids: { ...noChange().deleted_uuids, ...deleted_uuids },
  };
}

export function layOverDay(day: WireDay, change: DayVersion): WireDay {
  // Without times, what was written here always shows. Which one counts the server says later.
  const before = { ...noChange(), ...dayFromWire(day), notes_updated_at: null };
  const {
    deleted_uuids: _gone,
    body_stats_at: _measured,
    notes_updated_at: _noted,
    ...after
  } = mergeDay(before, change);
  const present = Object.entries(after.body_stats).filter(([, value]) => value !== null);
  return { ...day, ...after, body_stats: Object.fromEntries(present) };
}

export function mergeQueuedDays(days: WireDay[], entries: OutboxEntry[]): WireDay[] {
  const merged = new Map<DateKey, WireDay>(days.map((day) => [day.date, day]));
  for (const entry of entries) {
    if (entry.type !== 'diary') continue;
    const { date } = entry;
    const day = layOverDay(merged.get(date) ?? { date }, changeOf(entry));
    merged.set(date, { ...day, _pending: true } as WireDay);
  }
  return [...merged.values()];
}

export function mergeQueuedRows(rows: Row[], entries: OutboxEntry[], table: Table): Row[] {
  const merged = new Map(rows.map((row) => [row.id, row]));
  const gone = new Set<RowId>();
  for (const entry of entries) {
    if (entry.type !== 'catalog' || (entry.table ?? 'foods') !== table) continue;
    const { id, action, data } = entry;
    if (action === 'delete') {
      gone.add(id);
      continue;
    }
    // A change that comes after the deletion, from another tab, brings the row back.
    gone.delete(id);
    // A change of a row that isn't among these belongs elsewhere.
    if (merged.has(id) || action === 'create')
      merged.set(id, { ...merged.get(id), ...data, id, _pending: true });
  }
  return [...merged.values()].filter(({ id }) => !gone.has(id));
}
