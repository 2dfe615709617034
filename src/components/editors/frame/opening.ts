import { ServerError } from '@/app/server/request';
import { draftScope } from '@/data/device/drafts';
import type { RowId } from '@/domain/ids';

interface StoredRecord {
  id?: RowId;
  _shared_by?: string;
}
/** What an editor was opened for. */
export interface Opening<Draft extends StoredRecord = StoredRecord> {
  /** A record of the catalogue. */
  id?: RowId;
  /** The record as the last screen had it. Without it, it is read from the catalogue. */
  record?: Draft;
}

interface Entry<Opened> {
  editor?: Opened & { scope: string };
}

/**
 * Keeps in the history what the editor was opened for, so that after a reload a new food is still for the
 * same meal. A record of the catalogue is left out: it is read again, since it may have changed.
 */
export function keepOpening({ record, ...opening }: Opening): void {
  const editor = { ...opening, ...(!opening.id && { record }), scope: draftScope() };
  try {
    history.replaceState({ ...history.state, editor: JSON.parse(JSON.stringify(editor)) }, '');
  } catch {
    // Too large for the history: a reload then opens a new one.
  }
}

/** What the editor is opened for: the `id` of its address, and what the last screen has handed over. */
export function takeOpening<Draft extends StoredRecord, More>(
  id: string | undefined,
  { record, ...more }: { record: Draft | null } & More,
): Opening<Draft> & Omit<More, 'record'> {
  type Opened = ReturnType<typeof takeOpening<Draft, More>>;
  const kept = (history.state as Entry<Opened> | null)?.editor;
  if (kept?.scope === draftScope()) return kept;

  // The id of somebody else's record belongs to their catalogue.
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

/** The record to edit; an empty one is new, and null one that is no longer there. */
export async function openedRecord<Draft extends StoredRecord>(
  { id, record }: Opening<Draft>,
  read: (id: RowId) => Promise<Draft | null>,
): Promise<Partial<Draft> | null> {
  if (record || !id) return record ?? {};
  return read(id).catch(unlessGone);
}
