/*
 * Answers requests about activities from the server or, failing that, from the copies here, with
 * waiting changes merged in. Lists of one day and of a range share `entries`, and `sum` falls back
 * on it when the server's own total can't be used. Creating, changing and deleting go through the
 * shared record handlers.
 */
import type { ServerError } from '@/app/server/request';
import { toNumber } from '@/domain/arithmetic';
import { activitySum } from '@/domain/activity-sum';
import type { ActivityPolicy, ActivitySum, DateKey } from '@/domain/records';
import { activityColumns } from '@/domain/wire';
import { replaceCachedRows, rowsIn } from './copies';
import { openOfflineDb } from './database';
import type { OutboxEntry, Row } from './entries';
import { readOrRecall, type Call } from './exchange';
import { mergeQueuedRows } from './merge';
import { readOutbox } from './outbox';
import { records } from './records';
import type { Routes } from './routes';
import { callOnline } from './server';

function entries(call: Call, from: DateKey, to: DateKey): Promise<Row[]> {
  // Both ends count. Date keys compare correctly as text, and a row without a date is left out.
  const isAsked = ({ date }: Row) => !!date && date >= from && date <= to;
  return readOrRecall<Row[]>(call, {
    kind: 'activity',
    // Replaces only the copies within the range, so those of other days stay.
    keep: (transaction, rows) => replaceCachedRows(transaction, 'activity', rows, isAsked),
    // All activities are read, because a waiting change may have moved an activity to another day.
    recall: (transaction) => rowsIn(transaction, 'activity'),
    // Filtering comes after merging, so an activity that a waiting change moved to another day
    // disappears from this one.
    show: (rows = [], waiting) => mergeQueuedRows(rows, waiting, 'activity').filter(isAsked),
  });
}

/**
 * Adds up the activities of a day here if changes wait or the server is away, because its own sum
 * lacks them.
 */
async function sum(call: Call): Promise<ActivitySum> {
  const { date, query, send } = call;
  // Opening starts before the request, so that the two run side by side.
  const opening = openOfflineDb();
  let isAway: unknown;
  const answer = await send<ActivitySum>().catch((error: ServerError) => {
    // Only a missing connection leads to the sum made here; other errors reach the caller.
    if (!error.offline) throw error;
    isAway = error;
  });
  const db = await opening;
  const stored = await db.write(['activity_sums'], async (transaction) => {
    const sums = transaction.objectStore('activity_sums');
    if (answer) await sums.put({ ...answer, date });
    // Without an answer this is the last sum stored for the day, or undefined.
    return sums.get(date);
  });
  const isActivity = (entry: OutboxEntry) => entry.type === 'catalog' && entry.table === 'activity';
  if (answer && !(await readOutbox(db)).some(isActivity)) return answer;

  const rows = await entries(
    {
      ...call,
      // The call asked for a sum, but `entries` needs the day's rows. If the server was just found
      // to be away, the same error is reused instead of asking again.
      send: () =>
        isAway ? Promise.reject(isAway) : callOnline<never>('GET', `/api/activity/${date}`),
    },
    date,
    date,
  );
  const manual = rows.reduce((total, { kcal }) => total + toNumber(kcal), 0);
  const policy = (query.get('policy') ?? 'wearable_wins') as ActivityPolicy;
  // The wearable's part can't be worked out from the rows, so it comes from the answer, then the
  // stored sum, then 0.
  return { ...activitySum(manual, (answer ?? stored)?.wearable ?? 0, policy), _stale: true };
}

const one = records('activity');

export const activityRoutes: Routes = {
  'GET /api/activity/:date': (call) => entries(call, call.date, call.date),
  'GET /api/activity': (call) => entries(call, call.query.get('from')!, call.query.get('to')!),
  'GET /api/activity/sum/:date': sum,
  // These are the columns that the server will store: whole numbers, and texts that aren't too long.
  'POST /api/activity': (call) => one.create(call, activityColumns(call.body as never)),
  'PUT /api/activity/:id': (call) => one.change(call),
  'DELETE /api/activity/:id': one.remove,
};
