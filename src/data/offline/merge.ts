import type { RowId } from '@/domain/ids';
import { mergeDay, noChange, type DayVersion } from '@/domain/merge-day';
import type { DateKey } from '@/domain/records';
import { dayFromWire, type WireDay } from '@/domain/wire';
import type { OutboxEntry, Row, Table } from './entries';

/* Adds the changes that wait in the outbox to the server's answers. */

export function layOverDay(day: WireDay, change: DayVersion): WireDay {
  const before = { ...noChange(), ...dayFromWire(day) };
  const { deleted_uuids: _gone, ...after } = mergeDay(before, change);
  const present = Object.entries(after.body_stats).filter(([, value]) => value !== null);
  return { ...day, ...after, body_stats: Object.fromEntries(present) };
}

export function mergeQueuedDays(days: WireDay[], entries: OutboxEntry[]): WireDay[] {
  const merged = new Map<DateKey, WireDay>(days.map((day) => [day.date, day]));
  for (const entry of entries) {
    if (entry.type !== 'diary') continue;
    const { date } = entry;
    const day = layOverDay(merged.get(date) ?? { date }, entry.day);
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
    // Another tab has changed the row after it was deleted here, which brings it back.
    gone.delete(id);
    // The server may have stored a new row already, although its answer hasn't come.
    const made = action === 'create' && data?.created_at;
    if (made)
      for (const row of rows) if (row.created_at === made && row.id !== id) merged.delete(row.id);
    // A changed row that isn't in the list belongs to another one.
    if (merged.has(id) || action === 'create')
      merged.set(id, { ...merged.get(id), ...data, id, _pending: true });
  }
  return [...merged.values()].filter(({ id }) => !gone.has(id));
}
