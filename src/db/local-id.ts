import type { LocalId, ServerId } from '@/domain/ids';
import { read } from './connection';

/** Returns the local id of a food or meal, given its server id. */
export const dbFindLocalId = (table: 'foods' | 'meals', serverId: ServerId) =>
  read(async (sql) => {
    const [row] = await sql.query<{ id: LocalId }>(
      `SELECT id FROM ${table} WHERE server_id = ? AND deleted_at IS NULL`,
      [serverId],
    );
    return row?.id ?? null;
  });
