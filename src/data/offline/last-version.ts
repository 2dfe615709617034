import { noChange, type DayVersion } from '@/domain/merge-day';
import { makeLists, type DiaryWritePayload, type ListEntry } from '@/domain/records';
import { fromJson } from '@/domain/wire';
import type { DayEntry, OutboxEntry } from './entries';

/** An entry as the last version of the page has stored it. Its times are of this device's clock. */
type Earlier = Omit<OutboxEntry, 'made'>;
interface EarlierDay extends Omit<DayEntry, 'made' | 'day'> {
  day: Partial<DiaryWritePayload>;
  /** When the note changed, or null. */
  note_at?: number | null;
  /** When entries of the day were corrected, by uuid. */
  corrected?: Record<string, number>;
}

const isoTime = (at: number) => new Date(at).toISOString();

function versionOf({ day, at, note_at, corrected = {} }: EarlierDay): DayVersion {
  const { body_stats = {}, notes, deleted_uuids } = day;
  const dated = (entry: ListEntry) => {
    const edit = corrected[entry.uuid];
    return edit ? { ...entry, updatedAt: isoTime(edit) } : entry;
  };
  return {
    ...makeLists((list) => fromJson<ListEntry[]>(day[list], []).map(dated)),
    edited_at: {},
    body_stats,
    body_stats_at: Object.fromEntries(Object.keys(body_stats).map((key) => [key, isoTime(at)])),
    notes: note_at === null ? undefined : notes,
    notes_updated_at: note_at === null ? undefined : isoTime(note_at ?? at),
    deleted_uuids: { ...noChange().deleted_uuids, ...deleted_uuids },
  };
}

/**
 * Turns an entry of the last version into one of this version. A tab that still has the old page may store
 * more of them.
 */
export function fromLastVersion(entry: OutboxEntry | Earlier): OutboxEntry {
  if ('made' in entry) return entry;
  const dated = { ...entry, made: isoTime(entry.at) } as OutboxEntry;
  return dated.type === 'diary' ? { ...dated, day: versionOf(entry as EarlierDay) } : dated;
}
