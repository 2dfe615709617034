import type { LocalId, ServerId } from '../ids';

/** The columns that every row of a synced table has. */
export interface RowState {
  id: LocalId;
  server_id: ServerId | null;
  created_at?: string | null;
  updated_at: string;
  deleted_at: string | null;
}

/**
 * Returns a key for a row that has no server id yet, so that the server stores it only once, even
 * if it is sent twice.
 */
export function createKeyOf(
  installId: string | null | undefined,
  table: string,
  row: { id?: LocalId | null; created_at?: string | null } | null | undefined,
): string | undefined {
  if (!installId || !row?.id) return undefined;
  return [installId, table, row.id, row.created_at].filter(Boolean).join(':');
}

export function pushHead(row: RowState, table: string, installId: string) {
  const { id: client_id, server_id } = row;
  return server_id
    ? { client_id, server_id }
    : { client_id, server_id: null, client_key: createKeyOf(installId, table, row) };
}

export const pushTail = ({ created_at, updated_at, deleted_at }: RowState) => ({
  created_at,
  updated_at,
  deleted_at,
});
