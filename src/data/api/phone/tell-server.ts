import type { ServerId } from '@/domain/ids';

type Row = { server_id?: ServerId | null; updated_at?: string };
type Call = [method: string, path: string, body?: object];

/**
 * Called with every row that was changed on this phone, once the change is stored. If the server
 * knows the row, `call` is sent to it. New rows go with the next sync, and so do deletions. A
 * request to delete can't say when the deletion was made, so if it came late, it would remove what
 * somebody has changed since.
 */
export type TellServer = (row: Row | null, call?: ((id: ServerId) => Call) | 'push now') => void;
