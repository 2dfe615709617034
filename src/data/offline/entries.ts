import type { RowId } from '@/domain/ids';
import type { DayVersion } from '@/domain/merge-day';
import type { DateKey } from '@/domain/records';

/** These names are the same here, in the outbox and on the server. */
export type Table = 'foods' | 'meals' | 'activity' | 'fasts';

/** A record as the server sends it. */
export interface Row {
  id: RowId;
  date?: DateKey;
  deleted_at?: string | null;
  [field: string]: unknown;
}

interface Entry {
  /** Its place in the outbox. */
  seq: number;
  /** When the person made the change: see `serverNowIso`. Nothing gives it another time. */
  made: string;
  /** The same in milliseconds, for tabs that still have the last version of the page. */
  at: number;
  /** Whether it was sent without an answer, so that the server may have it. */
  tried?: boolean;
  /** The page that is still working on this change, if there is one. */
  page?: string;
}

export interface DayEntry extends Entry {
  type: 'diary';
  date: DateKey;
  /** Contains only what has changed, each part with its time. */
  day: DayVersion;
  server_id?: RowId | null;
  /** How many changes were joined into this one. */
  changes?: number;
}
export interface CatalogEntry extends Entry {
  type: 'catalog';
  table: Table;
  action: 'create' | 'update' | 'delete';
  id: RowId;
  data: Record<string, unknown> | null;
  /** This key is the same at every try to create the row, so that the server creates it only once. */
  client_key?: string;
}
/** Says only that a setting has changed. The value is read when it is sent, so the outbox holds no passwords. */
export interface SettingEntry extends Entry {
  type: 'setting';
  key: string;
}
export interface RequestEntry extends Entry {
  type: 'request';
  /** Describes the change in the log. */
  kind: string;
  /** Entries with the same key are sent as one request. */
  key: string;
  method: string;
  path: string;
  body: Record<string, unknown>;
}

/** A change that waits for the server. */
export type OutboxEntry = DayEntry | CatalogEntry | SettingEntry | RequestEntry;

/** Returns the name of the record that an entry changes. Entries with the same name are joined. */
export function nameOf(entry: NewEntry): string {
  if (entry.type === 'diary') return `diary ${entry.date}`;
  if (entry.type === 'catalog') return `${entry.table ?? 'foods'} ${entry.id}`;
  return `${entry.type} ${entry.key}`;
}

type WithoutPlace<Kind> = Kind extends unknown ? Omit<Kind, 'seq'> : never;
/**
 * A changed entry gets a new place, too. Another tab may be sending the old one, and then removes what
 * stands there.
 */
export type NewEntry = WithoutPlace<OutboxEntry>;

/** Returns the time of an entry in both forms. */
export const madeAt = (made: string) => ({ made, at: Date.parse(made) });
