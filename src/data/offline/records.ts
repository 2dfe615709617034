import type { RowId, ServerId } from '@/domain/ids';
import { nowIso } from '@/platform/clock';
import { newUuid } from '@/platform/random';
import { madeNow } from '@/platform/server-clock';
import { noteRow, rowIn, type RowStore } from './copies';
import type { Transaction } from './database';
import { madeAt, type CatalogEntry, type OutboxEntry, type Row, type Table } from './entries';
import { readOrRecall, storeAndSend, type Call } from './exchange';
import { mergeQueuedRows } from './merge';
import { learnIds, mapTempId, newTempId } from './outbox';

const STORES: Record<Table, RowStore[]> = {
  foods: ['foods'],
  meals: ['meals', 'recipes'],
  activity: ['activity'],
  fasts: ['fasts'],
};

async function recall(transaction: Transaction, table: Table, id: RowId): Promise<Row | undefined> {
  for (const store of STORES[table]) {
    const row = await rowIn(transaction, store, id);
    if (row) return row;
  }
  return undefined;
}

/**
 * The operations on one record, which are the same for all kinds. `isAhead` says which waiting
 * entries have to be sent before a change.
 */
export function records(table: Table, isAhead?: (entry: OutboxEntry) => boolean) {
  const show = (row: Row | undefined, waiting: OutboxEntry[], id: RowId) =>
    mergeQueuedRows(row ? [row] : [], waiting, table).find((one) => one.id === id);

  function queued(
    action: CatalogEntry['action'],
    id: RowId,
    data: CatalogEntry['data'],
    made: string,
    client_key?: string,
  ) {
    return {
      kind: table,
      entry: { type: 'catalog' as const, table, action, id, data, client_key, ...madeAt(made) },
      /** By now the server may have given the row another id, or another tab may have deleted it. */
      async preview(transaction: Transaction, waiting: OutboxEntry[]): Promise<Row> {
        const here = { ...data, id: mapTempId(id) };
        return show((await recall(transaction, table, here.id)) ?? here, waiting, here.id) ?? here;
      },
      isAhead,
    };
  }

  return {
    find: (call: Call) =>
      readOrRecall<Row>(call, {
        kind: table,
        // Records that others share aren't stored among the person's own.
        keep: async (transaction, row) => row._shared_by || noteRow(transaction, table, row),
        recall: (transaction) => recall(transaction, table, call.id),
        show: (row, waiting) => show(row, waiting, call.id),
      }),

    create({ body, send, made }: Call, data = body) {
      const id = newTempId();
      const client_key = String(body.client_key ?? newUuid());
      const client_now = nowIso();
      // The server keeps this time, so its row is known again while its answer is still missing.
      const created_at = body.created_at ?? madeNow();
      return storeAndSend<Row>({
        ...queued('create', id, { ...data, created_at }, made, client_key),
        // The record is as new as the request, also if it is a copy.
        send: () => send({ ...body, updated_at: undefined, client_key, created_at, client_now }),
        async keep(transaction, row) {
          await noteRow(transaction, table, row);
          await learnIds(transaction, { [id]: row.id as ServerId });
        },
      });
    },

    change: ({ id, body, send, made }: Call, data = body) =>
      storeAndSend<Row>({
        ...queued('update', id, data, made),
        send,
        keep: (transaction, row) => noteRow(transaction, table, row),
      }),

    remove: ({ id, send, made }: Call) =>
      storeAndSend<unknown>({
        ...queued('delete', id, null, made),
        send,
        keep: (transaction) => noteRow(transaction, table, { id, deleted_at: made }),
        preview: async () => ({ ok: true }),
      }),
  };
}
