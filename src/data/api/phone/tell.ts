import type { ServerId } from '@/domain/ids';

type Row = { server_id?: ServerId | null; updated_at?: string };
export type Call = [method: string, path: string, body?: object];

/**
 * Called with every row that was changed here, as soon as the change is kept. `call` is how a server
 * that knows the row hears of it.
 */
export type Tell = (row: Row | null, call?: (id: ServerId) => Call) => void;
