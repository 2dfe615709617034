/*
 * Turns waiting parcels into one request with a list per table, then matches the answer back to
 * them. What the server took leaves the outbox through settle, and inform writes its ids and rows
 * with the transaction that settle hands over. What the server refused, or left out of its answer,
 * goes to refusals with a reason.
 */
import { explain } from '@/app/server/explain';
import { reasonIn, ServerError } from '@/app/server/request';
import { nameTooLarge } from '@/app/server/too-large';
import { getSetting } from '@/app/settings';
import type { ServerId } from '@/domain/ids';
import type { DayVersion } from '@/domain/merge-day';
import { inParts } from '@/domain/parts';
import type { IdMap } from '@/domain/temp-ids';
import { readPushAnswer, type PushedEntry } from '@/domain/wire';
import { translate } from '@/i18n';
import { nowIso } from '@/platform/clock';
import { noteDay, noteRow } from './copies';
import type { OfflineDb, Transaction } from './database';
import type { Row } from './entries';
import { markTried, learnIds, settle } from './outbox';
import type { Parcel } from './parcels';
import type { Refusals } from './refusals';
import { callOnline } from './server';

const TABLES = ['foods', 'meals', 'diary', 'activity', 'fasts', 'wellness', 'settings', 'workouts'];

/** Adds the value of a setting, because the outbox has only its key. */
const lineOf = ({ table, content }: Parcel) =>
  table === 'settings' ? { ...content, value: getSetting(String(content.key)) } : content;

/** Sends changes in the request of a sync. Those that the server accepts leave the outbox. */
export async function sendParcels(
  db: OfflineDb,
  ready: Parcel[],
  refusals: Refusals,
): Promise<boolean> {
  // Only the first part is sent by this call. Parcels of later parts aren't touched.
  const parcels = inParts(refusals.inTurn(ready), refusals.rows)[0]!;
  const of = (table: string) => parcels.filter((parcel) => parcel.table === table);
  const made = parcels.filter(({ content }) => content.client_id);
  // The mark is awaited before the request goes out, so it is there even if no answer ever comes.
  await markTried(
    db,
    made.flatMap(({ entries }) => entries),
  );
  db.checkPerson();
  const body = Object.fromEntries(TABLES.map((table) => [table, of(table).map(lineOf)]));
  let answer: object;
  try {
    const sent = { ...body, client_now: nowIso() };
    answer = await callOnline('POST', '/api/sync/push', { body: sent });
  } catch (error) {
    // Without an answer it is unknown what the server did, so the caller gets the error and
    // nothing is settled.
    if (!(error instanceof ServerError) || error.offline) throw error;
    const [first, ...others] = parcels;
    // A 413 for several parcels doesn't tell which is too large, so the content is named only if
    // one was sent alone.
    const isTooLarge = error.status === 413 && first && !others.length;
    refusals.addAll(
      parcels,
      isTooLarge ? nameTooLarge(first.content, first.table === 'diary') : explain(error),
    );
    return true;
  }

  const { taken, refused } = readPushAnswer(body, answer, reasonIn);
  for (const [table, reason] of refused) {
    console.error('[offline] your server refused what was waiting:', reason);
    refusals.addTable(table, of(table), reason);
  }
  const done = parcels
    .filter(({ table }) => !refused.has(table))
    .map((parcel) => ({ parcel, said: findAnswer(parcel, taken[parcel.table]) }));
  // A new row that got no server_id is refused instead of settled. One that is deleted already
  // needs no id.
  const missing = done.filter(({ parcel: { content }, said }) => isMissing(content, said));
  for (const { parcel } of missing) refusals.add(parcel, translate('errors.incomplete_answer'));
  const there = done.filter((one) => !missing.includes(one));
  return settle(
    db,
    there.flatMap(({ parcel }) => parcel.entries),
    there.map(({ parcel }) => parcel.table),
    (transaction) => inform(transaction, there),
  );
}

interface Taken {
  parcel: Parcel;
  said: PushedEntry<ServerId> | undefined;
}

/**
 * A client_id, such as -5, is enough to match a new row. Rows without one are matched by
 * server_id. If the answer lacks the table, the result is undefined.
 */
const findAnswer = ({ content }: Parcel, entries: PushedEntry[] = []) =>
  entries.find(
    ({ client_id, server_id }) =>
      client_id === content.client_id && (client_id || server_id === content.server_id),
  ) as Taken['said'];

/** Whether a new row is missing in the answer, which means that the server hasn't stored it. */
const isMissing = ({ client_id, deleted_at }: Parcel['content'], said: Taken['said']) =>
  !!client_id && !deleted_at && !said?.server_id;

async function inform(transaction: Transaction, taken: Taken[]): Promise<void> {
  const learnt: IdMap = {};
  for (const { parcel, said } of taken) {
    const { table, content } = parcel;
    const { client_id, server_id, client_key: _key, ...fields } = content;
    // A row that was made and deleted before it was sent may have neither id. Then nothing is
    // learnt or copied for it.
    const id = said?.server_id ?? (server_id as ServerId | null);
    if (client_id && id) learnt[client_id as number] = id;
    // A day is stored by its date, so it needs no id. In other rows the server's fields replace
    // those that were sent.
    if (table === 'diary')
      await noteDay(transaction, String(content.date), content as never as DayVersion);
    else if (table !== 'settings' && table !== 'requests' && id)
      await noteRow(transaction, table, { ...fields, ...said?.row, id } as Row);
  }
  await learnIds(transaction, learnt);
}
