/*
 * Answers the app's requests about fasts, also while the server can't be reached. The two reading
 * routes go through `readOrRecall`: the server's answer is kept as cached rows, and what is shown
 * is an answer or those rows with the queued changes laid over them. Starting a fast first looks
 * for a running one in cache and outbox, then hands over to `one`, as ending, changing and
 * deleting do directly.
 */
import { DAY } from '@/domain/lengths-of-time';
import { USUAL_GOAL } from '@/domain/wire';
import { translate } from '@/i18n';
import { noteWholeList, replaceCachedRows, rowsIn } from './copies';
import { openOfflineDb } from './database';
import type { OutboxEntry, Row } from './entries';
import { readOrRecall, type Call } from './exchange';
import { mergeQueuedRows } from './merge';
import { readOutbox } from './outbox';
import { records } from './records';
import type { Routes } from './routes';
import { isOnline } from './state';

const USUAL = 60;

const isFast = (entry: OutboxEntry) => entry.type === 'catalog' && entry.table === 'fasts';
/** Changes of fasts wait only for other changes of fasts. */
const one = records('fasts', isFast);

const startOf = ({ start_at }: Row) => String(start_at);
/** Sorts the latest first. */
const inOrder = (rows: Row[]) =>
  rows.sort((a, b) => (startOf(a) < startOf(b) ? 1 : startOf(a) > startOf(b) ? -1 : 0));
const runningIn = (rows: Row[]) => inOrder(rows).find(({ end_at }) => !end_at) ?? null;

/**
 * Returns undefined if the server has never answered and no fast was started here, which is
 * different from an empty list.
 */
function known(rows: Row[] | undefined, waiting: OutboxEntry[]): Row[] | undefined {
  const shown = inOrder(mergeQueuedRows(rows ?? [], waiting, 'fasts'));
  return rows || shown.length ? shown : undefined;
}

function list(call: Call): Promise<Row[]> {
  // No limit, 0 or a word gives 60, and -5 gives 1. As it is never below 1, a full page has a last
  // row to read below.
  const limit = Math.max(1, Number(call.query.get('limit')) || USUAL);
  return readOrRecall<Row[]>(call, {
    kind: 'fasts',
    async keep(transaction, rows) {
      const oldest = rows.length < limit ? '' : startOf(rows.at(-1)!);
      // A full page speaks only for fasts since its oldest start, so cached fasts from before that
      // stay. This relies on the server sending the latest first.
      await replaceCachedRows(transaction, 'fasts', rows, (row) => startOf(row) >= oldest);
      await noteWholeList(transaction, 'fasts');
    },
    recall: (transaction) => rowsIn(transaction, 'fasts'),
    show: (rows, waiting) => known(rows, waiting)?.slice(0, limit),
  });
}

const active = (call: Call) =>
  readOrRecall<Row | null>(call, {
    kind: 'fasts',
    keep: (transaction, fast) =>
      replaceCachedRows(transaction, 'fasts', fast ? [fast] : [], ({ end_at }) => !end_at),
    async recall(transaction) {
      const rows = await rowsIn(transaction, 'fasts');
      return rows && runningIn(rows);
    },
    show(fast, waiting) {
      // Null means that no fast runs, so it becomes an empty list. Undefined stays undefined,
      // because nothing is known yet.
      const rows = known(fast === null ? [] : fast && [fast], waiting);
      return rows && runningIn(rows);
    },
  });

/** Applies the server's limits: a fast begins within the last day, and its goal is at most a week. */
function newFast({ body: { start_at, goal_hours }, made }: Call) {
  // An unreadable start becomes NaN, fails both comparisons and so gives way to the time of the
  // call. A goal of 16.25 hours is stored as 16.3, and one of 200 becomes the usual goal.
  const at = Date.parse(made);
  const begun = Date.parse(String(start_at));
  const hours = Number(goal_hours);
  return {
    start_at: new Date(begun <= at && begun > at - DAY ? begun : at).toISOString(),
    end_at: null,
    goal_hours: hours > 0 && hours <= 168 ? Math.round(hours * 10) / 10 : USUAL_GOAL,
    notes: null,
  };
}

async function start(call: Call): Promise<Row> {
  const db = await openOfflineDb();
  const rows =
    (await db.read(['fasts', 'meta'], (transaction) => rowsIn(transaction, 'fasts'))) ?? [];
  const running = runningIn(mergeQueuedRows(rows, await readOutbox(db), 'fasts'));
  // If the server can be reached, it decides.
  if (running && (running._pending || !isOnline())) throw new Error(translate('fasting.end_first'));
  return one.create(call, newFast(call));
}

export const fastRoutes: Routes = {
  'GET /api/fasts': list,
  'GET /api/fasts/active': active,
  'POST /api/fasts/start': start,
  'POST /api/fasts/:id/end': (call) =>
    one.change(call, { end_at: new Date(call.made).toISOString() }),
  'PATCH /api/fasts/:id': (call) => one.change(call),
  'DELETE /api/fasts/:id': one.remove,
};
