import type { LocalId, ServerId } from '@/domain/ids';
import { read } from './connection';

/** This phone's row of a food or a meal that the server knows by another number. */
export const dbFindLocalId = (table: 'foods' | 'meals', serverId: ServerId) =>
  read(async (sql) => {
    const [row] = await sql.query<{ id: LocalId }>(
      `SELECT id FROM ${table} WHERE server_id = ? AND deleted_at IS NULL`,
      [serverId],
    );
    return row?.id ?? null;
  });
