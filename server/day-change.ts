import { bothNotes, type DayVersion } from '@/domain/merge-day';
import { moment } from '@/domain/merge-entry';
import {
  eachList,
  makeLists,
  type DayFields,
  type DayTimes,
  type EditTimes,
  type ListEntry,
} from '@/domain/records';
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
  edited_at: maybe(record),
  body_stats: maybe(record),
  body_stats_at: maybe(record),
  deleted_uuids: maybe(record),
  notes: maybe(text),
  notes_updated_at: maybe(text),
  notes_added: maybe(flag),
} satisfies Record<keyof (DayFields & DayTimes), Reader<unknown>> & Record<string, Reader<unknown>>;
const gone = eachList(() => maybe(list(text)));

/**
 * Converts the times of edits to this server's time. Otherwise an entry from a device whose clock
 * is ahead would win over later edits, also when another device sends it back.
 */
function onTime(entries: ListEntry[], { now, behind }: Clock): ListEntry[] {
  // Most entries of a day are older than what its person had seen.
  const device = { now, behind };
  return entries.map((each) =>
    each.updatedAt ? { ...each, updatedAt: stamp(serverTime(each.updatedAt, device)) } : each,
  );
}

/** Converts the times of fields in the same way. */
function timesOnTime(edited: Record<string, unknown>, clock: Clock): Record<string, EditTimes> {
  const onTime = (times: unknown, name: string) =>
    Object.entries(record(times, name)).map(([field, at]) => [
      field,
      stamp(serverTime(text(at, field), clock)),
    ]);
  return Object.fromEntries(
    Object.entries(edited).map(([uuid, times]) => [uuid, Object.fromEntries(onTime(times, uuid))]),
  );
}

/**
 * Leaves out entries that a device sends back as it got them. Older ones don't know when which field was
 * edited, so all fields would seem to be as new as the latest edit.
 */
const withoutCopies = (entries: ListEntry[], stored: ListEntry[], edited: object) =>
  entries.filter((entry) => {
    const known = !(entry.uuid in edited) && stored.find(({ uuid }) => uuid === entry.uuid);
    return !known || moment(entry.updatedAt) > moment(known.updatedAt);
  });

/**
 * Returns a change as `mergeDay` takes it. Earlier versions send the whole day and don't say when they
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
    ([key, value]) =>
      body.updated_at || day.body_stats_at?.[key] || value !== (stored.body_stats[key] ?? null),
  );
  const timeOf = (name: string) =>
    stamp(serverTime(day.body_stats_at?.[name] ?? body.updated_at, clock));
  const edited = day.edited_at ?? {};
  const typed = day.notes?.trim() ? day.notes : null;
  // Somebody who imports years from elsewhere hasn't seen the note that is here, so both notes are
  // kept.
  const notes = day.notes_added ? bothNotes(stored.notes, typed) : typed;
  const notedAt = day.notes_added ? undefined : day.notes_updated_at;
  const isNoted = 'notes' in day && (notedAt || notes !== (stored.notes ?? null));
  return {
    ...makeLists((name) =>
      withoutCopies(onTime(day[name] ?? [], clock), stored[name] as ListEntry[], edited),
    ),
    edited_at: timesOnTime(edited, clock),
    body_stats: Object.fromEntries(written),
    body_stats_at: Object.fromEntries(written.map(([key]) => [key, timeOf(key)])),
    notes: isNoted ? notes : undefined,
    notes_updated_at: isNoted ? stamp(serverTime(notedAt, clock)) : undefined,
    deleted_uuids: eachList((name) => deleted[name] ?? []),
  };
}
