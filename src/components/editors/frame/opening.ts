import { ServerError } from '@/app/server/request';
import { draftScope } from '@/data/device/drafts';
import type { RowId } from '@/domain/ids';

interface StoredRecord {
  id?: RowId;
  _shared_by?: string;
}
/** What an editor was opened for. */
export interface Opening<Draft extends StoredRecord = StoredRecord> {
  /** The id of a record in the catalogue. */
  id?: RowId;
  /** The record as the last screen has passed it. Without it, the record is read from the catalogue. */
  record?: Draft;
}

interface Entry<Opened> {
  editor?: Opened & { scope: string };
}

/**
 * Stores in the history what the editor was opened for, so that after a reload a new food is still
 * for the same meal. A record of the catalogue isn't stored but read again, because it may have
 * changed.
 */
export function keepOpening({ record, ...opening }: Opening): void {
  const editor = { ...opening, ...(!opening.id && { record }), scope: draftScope() };
  try {
    history.replaceState({ ...history.state, editor: JSON.parse(JSON.stringify(editor)) }, '');
  } catch {
    // The record is too large for the history, so a reload opens an empty editor.
  }
}

/** Returns what the editor is opened for: the `id` in its address, and what the last screen has passed. */
export function takeOpening<Draft extends StoredRecord, More>(
  id: string | undefined,
  { record, ...more }: { record: Draft | null } & More,
): Opening<Draft> & Omit<More, 'record'> {
  type Opened = ReturnType<typeof takeOpening<Draft, More>>;
  const stored = (history.state as Entry<Opened> | null)?.editor;
  if (stored?.scope === draftScope()) return stored;

  // An id of somebody else's record has no meaning in the person's own catalogue.
  const own = record
    ? record._shared_by
      ? undefined
      : record.id
    : ((Number(id) || undefined) as RowId | undefined);
  const opening = { ...more, id: own, record: record ?? undefined } as Opened;
  keepOpening(opening);
  return opening;
}

function unlessGone(error: unknown): null {
  if (error instanceof ServerError && error.status === 404) return null;
  throw error;
}

/** Returns the record to edit. It is empty for a new one, and null if the record doesn't exist any more. */
export async function openedRecord<Draft extends StoredRecord>(
  { id, record }: Opening<Draft>,
  read: (id: RowId) => Promise<Draft | null>,
): Promise<Partial<Draft> | null> {
  if (record || !id) return record ?? {};
  return read(id).catch(unlessGone);
}
