import type { ServerId } from '@/domain/ids';

type Row = { server_id?: ServerId | null; updated_at?: string };
type Call = [method: string, path: string, body?: object];

/**
 * Called with every row that was changed here, as soon as the change is kept. A server that knows the
 * row hears of it by `call`; of a new one it hears with the next push, or with one that goes now. So does
 * it of a deletion, which has no place for its time in a request of its own: one that came late would
 * take away what somebody has changed since.
 */
export type Tell = (row: Row | null, call?: ((id: ServerId) => Call) | 'push now') => void;
