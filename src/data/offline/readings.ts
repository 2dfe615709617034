import { READING_SOURCES } from '@/domain/readings';
import type { DateKey } from '@/domain/records';
import { cacheRead } from './copies';
import type { Transaction } from './database';
import { readOrRecall, type Call } from './exchange';
import type { Routes } from './routes';

type Days = Record<DateKey, unknown>;

/**
 * Measurements are stored by day, so a range can be answered even if it was never asked for as a
 * whole.
 */
function readDays(call: Call): Promise<Days> {
  const { path, query } = call;
  const key = path.split('?')[0]!;
  const [from, to] = query.get('date')
    ? [query.get('date')!, query.get('date')!]
    : [query.get('from') ?? '', query.get('to') ?? '~'];
  const isAsked = ([date]: [DateKey, unknown]) => date >= from && date <= to;
  const knownIn = async (transaction: Transaction) =>
    Object.entries(((await transaction.objectStore('reads').get(key))?.body ?? {}) as Days);
  return readOrRecall<Days>(call, {
    kind: 'wellness',
    async keep(transaction, answer) {
      const otherDays = (await knownIn(transaction)).filter((day) => !isAsked(day));
      await cacheRead(transaction, key, { ...Object.fromEntries(otherDays), ...answer });
    },
    async recall(transaction) {
      const days = (await knownIn(transaction)).filter(isAsked);
      return days.length ? Object.fromEntries(days) : undefined;
    },
    show: (answer) => answer,
  });
}

export const readingRoutes: Routes = Object.fromEntries(
  READING_SOURCES.map((source) => [`GET /api/wellness/${source}/data`, readDays]),
);

const MEASURED =
  /^\/api\/(wellness\/([\w-]+\/workouts(\?|$)|[\w-]+\/status$|(calories-out|latest)(\?|$))|goals\/adaptive-tdee(\?|$))/;

/**
 * Whether a request reads measurements, or what was learnt from them. The last answer stays useful
 * without a connection.
 */
export const isMeasured = (method: string, path: string) => method === 'GET' && MEASURED.test(path);

export function readMeasured(call: Call) {
  // Yesterday's estimate of the energy that somebody uses is still right.
  const key = call.path.replace(/(adaptive-tdee)\?.*/, '$1');
  return readOrRecall<unknown>(call, {
    kind: 'wellness',
    keep: (transaction, answer) => cacheRead(transaction, key, answer),
    recall: async (transaction) => (await transaction.objectStore('reads').get(key))?.body,
    show: (answer) => answer,
  });
}
