import { bothNotes, type DayVersion } from '@/domain/merge-day';
import { eachList, makeLists, type DayFields, type ListEntry } from '@/domain/records';
import { readAll, flag, list, maybe, record, refuse, readSent, text, type Reader } from './input';
import { serverTime, stamp, type Clock } from './times';

const entry: Reader<ListEntry> = (value, name) => {
  const { uuid } = record(value, name);
  if (typeof uuid !== 'string' || !uuid) refuse('server.uuid_needed', 400, { name });
  return value as ListEntry;
};
const bodyStat: Reader<string | number | null> = (value, name) =>
  typeof value === 'number' ? value : maybe(text)(value, name);

const shape = {
  ...eachList(() => maybe(list(entry))),
  body_stats: maybe(record),
  deleted_uuids: maybe(record),
  notes: maybe(text),
  notes_updated_at: maybe(text),
  notes_added: maybe(flag),
} satisfies Record<keyof DayFields, Reader<unknown>> & Record<string, Reader<unknown>>;
const gone = eachList(() => maybe(list(text)));

/**
 * In milliseconds. A smaller difference between two clocks is the time that a request took. From
 * here on the device's clock is wrong.
 */
const WRONG = 60_000;

/**
 * Converts the times of edits to this server's time. Otherwise an entry from a device whose clock
 * is ahead would win over later edits, also when another device sends it back.
 */
function onTime(entries: ListEntry[], clock: Clock): ListEntry[] {
  const behind = Math.abs(clock.behind) > WRONG ? clock.behind : 0;
  // Most entries of a day are older than what its person had seen.
  const device = { now: clock.now, behind };
  return entries.map((each) =>
    each.updatedAt ? { ...each, updatedAt: stamp(serverTime(each.updatedAt, device)) } : each,
  );
}

/**
 * Returns a change as `mergeDay` takes it. A browser sends the whole day and doesn't say when it
 * changed what. Then only the values that differ from the stored ones count as changed, and as
 * changed now.
 */
export function changeOf(
  body: Record<string, unknown>,
  stored: DayVersion,
  clock: Clock,
): DayVersion {
  const day = readSent(body, shape);
  const deleted = readAll(day.deleted_uuids ?? {}, gone);
  const stats = Object.entries(day.body_stats ?? {}).map(
    ([key, value]) => [key, bodyStat(value, key)] as const,
  );
  const written = stats.filter(
    ([key, value]) => body.updated_at || value !== (stored.body_stats[key] ?? null),
  );
  const at = stamp(serverTime(body.updated_at as string, clock));
  const typed = day.notes?.trim() ? day.notes : null;
  // Somebody who imports years from elsewhere hasn't seen the note that is here, so both notes are
  // kept.
  const notes = day.notes_added ? bothNotes(stored.notes, typed) : typed;
  const notedAt = day.notes_added ? undefined : day.notes_updated_at;
  const isNoted = 'notes' in day && (notedAt || notes !== (stored.notes ?? null));
  return {
    ...makeLists((name) => onTime(day[name] ?? [], clock)),
    body_stats: Object.fromEntries(written),
    body_stats_at: Object.fromEntries(written.map(([key]) => [key, at])),
    notes: isNoted ? notes : undefined,
    notes_updated_at: isNoted ? stamp(serverTime(notedAt, clock)) : undefined,
    deleted_uuids: eachList((name) => deleted[name] ?? []),
  };
}
