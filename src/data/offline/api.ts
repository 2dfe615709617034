import type { request, RequestOptions } from '@/app/server/request';
import { isDateKey } from '@/domain/dates';
import type { RowId } from '@/domain/ids';
import { remapTempIds, remapTempPath, tempIdsIn } from '@/domain/temp-ids';
import { activity } from './activity';
import { catalogue } from './catalogue';
import { openOfflineDb } from './database';
import { days } from './days';
import type { Call } from './exchange';
import { fasts } from './fasts';
import { isKept, keptRead, others } from './others';
import { mapTempId, readOutbox } from './outbox';
import { withAddresses } from './pictures';
import { readings } from './readings';
import type { Routes } from './routes';
import { callOnline } from './server';

const routes: Routes = { ...catalogue, ...days, ...activity, ...fasts, ...readings, ...others };

/** A request's name in the table, and what stands in the place of ":id" and ":date". */
function placeOf(method: string, pathname: string) {
  const parts = pathname.split('/');
  const id = parts.find((part) => /^-?\d+$/.test(part));
  const date = parts.find(isDateKey);
  const names = parts.map((part) => (part === id ? ':id' : part === date ? ':date' : part));
  return { name: `${method} ${names.join('/')}`, id: Number(id) as RowId, date: date ?? '' };
}

/**
 * The browser's way to the server. Without a connection what was read before is still there, and what
 * is written waits here; everything else needs one.
 */
async function requestOrKeep(
  method: string,
  path: string,
  options: RequestOptions = {},
  { isWhole = false } = {},
) {
  const { body } = options;
  const isForm = body instanceof FormData;
  // Screens may still show an id that the server has replaced by now.
  if (/\/-\d/.test(path) || (!isForm && tempIdsIn(body).size))
    await readOutbox(await openOfflineDb());
  const known = remapTempPath(path, mapTempId);
  const sent = isForm ? body : withAddresses(remapTempIds(body, mapTempId));

  const [pathname = '', search] = known.split('?');
  const { name, id, date } = placeOf(method, pathname);
  const call: Call = {
    path: known,
    id,
    date,
    query: new URLSearchParams(search),
    body: (sent ?? {}) as Call['body'],
    isWhole,
    send: (other = sent) => callOnline(method, known, { ...options, body: other }),
  };
  const answer = isKept(method, known) ? keptRead : (routes[name] ?? (() => call.send()));
  return answer(call) as Promise<never>;
}

/**
 * The backend of a browser, made by whoever knows the server's API. `isWhole`: what is kept here may be a
 * part of what the server has, and never stands for it.
 */
export const createOfflineApi = <Api>(
  http: (ask: typeof request) => Api,
  needs: { isWhole?: boolean } = {},
): Api => http((method, path, options) => requestOrKeep(method, path, options, needs));
