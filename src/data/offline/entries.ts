import type { RowId } from '@/domain/ids';
import type { DateKey, DiaryWritePayload } from '@/domain/records';

/** What is called by the same name here, in the outbox and on the server. */
export type Table = 'foods' | 'meals' | 'activity' | 'fasts';

/** A record as the server sends it. */
export interface Row {
  id: RowId;
  date?: DateKey;
  deleted_at?: string | null;
  [field: string]: unknown;
}

interface Entry {
  /** The place in the queue. */
  seq: number;
  /** When the person did it, in milliseconds. */
  at: number;
  /** May have reached the server: it was sent, and no answer came. */
  tried?: boolean;
  /** The page that still works on this change, if there is one. */
  page?: string;
}

export interface DayEntry extends Entry {
  type: 'diary';
  date: DateKey;
  /** Its body stats are those that changed. */
  day: Partial<DiaryWritePayload>;
  /** When the notes changed, or null. */
  note_at?: number | null;
  server_id?: RowId | null;
  /** So many changes have become this one. */
  changes?: number;
}
export interface CatalogEntry extends Entry {
  type: 'catalog';
  table: Table;
  action: 'create' | 'update' | 'delete';
  id: RowId;
  data: Record<string, unknown> | null;
  /** The same for every try to make the row, so that the server makes it once. */
  client_key?: string;
}
/** Says only that a setting has changed. The value is read when it is sent, so the outbox holds no passwords. */
export interface SettingEntry extends Entry {
  type: 'setting';
  key: string;
}
export interface RequestEntry extends Entry {
  type: 'request';
  /** Names the change in the log. */
  kind: string;
  /** Of several with one key a single request is sent. */
  key: string;
  method: string;
  path: string;
  body: Record<string, unknown>;
}

/** A write that waits for the server. */
export type OutboxEntry = DayEntry | CatalogEntry | SettingEntry | RequestEntry;

/** Names the thing that it is about. */
export function nameOf(entry: NewEntry): string {
  if (entry.type === 'diary') return `diary ${entry.date}`;
  if (entry.type === 'catalog') return `${entry.table ?? 'foods'} ${entry.id}`;
  return `${entry.type} ${entry.key}`;
}

type WithoutPlace<Kind> = Kind extends unknown ? Omit<Kind, 'seq'> : never;
export type NewEntry = WithoutPlace<OutboxEntry>;

export const isoTime = (at: number) => new Date(at).toISOString();
