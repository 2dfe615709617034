import type { request, RequestOptions } from '@/app/server/request';
import { isDateKey } from '@/domain/dates';
import type { RowId } from '@/domain/ids';
import { remapTempIds, remapTempPath, tempIdsIn } from '@/domain/temp-ids';
import { serverNowIso } from '@/platform/server-clock';
import { accountRoutes } from './account';
import { activityRoutes } from './activity';
import { catalogueRoutes } from './catalogue';
import { openOfflineDb } from './database';
import { dayRoutes } from './days';
import type { Call } from './exchange';
import { fastRoutes } from './fasts';
import { mapTempId, readOutbox } from './outbox';
import { isMeasured, readingRoutes, readMeasured } from './readings';
import type { Routes } from './routes';
import { callOnline } from './server';

const routes: Routes = {
  ...catalogueRoutes,
  ...dayRoutes,
  ...activityRoutes,
  ...fastRoutes,
  ...readingRoutes,
  ...accountRoutes,
};

/**
 * Returns the request's name in the table, with ":id" and ":date" in place of the values, and these
 * values.
 */
function placeOf(method: string, pathname: string) {
  const parts = pathname.split('/');
  const id = parts.find((part) => /^-?\d+$/.test(part));
  const date = parts.find(isDateKey);
  const names = parts.map((part) => (part === id ? ':id' : part === date ? ':date' : part));
  return { name: `${method} ${names.join('/')}`, id: Number(id) as RowId, date: date ?? '' };
}

/**
 * Sends a request of a browser. Without a connection, reads are answered from the copies here and
 * changes wait in the outbox. Other requests fail.
 */
async function requestOrKeep(
  method: string,
  path: string,
  options: RequestOptions = {},
  { isWhole = false } = {},
) {
  const { body } = options;
  const made = method === 'GET' ? '' : serverNowIso();
  const isForm = body instanceof FormData;
  // Screens may still use a temporary id that the server has replaced.
  if (/\/-\d/.test(path) || (!isForm && tempIdsIn(body).size))
    await readOutbox(await openOfflineDb());
  const known = remapTempPath(path, mapTempId);
  const sent = isForm ? body : remapTempIds(body, mapTempId);

  const [pathname = '', search] = known.split('?');
  const { name, id, date } = placeOf(method, pathname);
  const call: Call = {
    path: known,
    id,
    date,
    query: new URLSearchParams(search),
    body: (sent ?? {}) as Call['body'],
    made,
    isWhole,
    send: (other = sent) => callOnline(method, known, { ...options, body: other, made }),
  };
  const answer = isMeasured(method, known) ? readMeasured : (routes[name] ?? (() => call.send()));
  return answer(call) as Promise<never>;
}

/**
 * Makes the backend of a browser from `http`, which knows the server's paths. With `isWhole`,
 * nothing is answered from the copies here, because they may be incomplete.
 */
export const createOfflineApi = <Api>(
  http: (ask: typeof request) => Api,
  needs: { isWhole?: boolean } = {},
): Api => http((method, path, options) => requestOrKeep(method, path, options, needs));
