import { localId, type LocalId } from '@/domain/ids';
import type { ZvApi } from '../contract';

interface PhoneRequest {
  /** The ":id" in "/api/fasts/:id". */
  id: LocalId;
  query: URLSearchParams;
  body: object;
}
/** The requests that the phone answers itself, by names such as "GET /api/fasts/active". */
export type Paths = Record<string, (asked: PhoneRequest) => Promise<unknown>>;
export type Ask = <Answer>(method: string, path: string, body?: unknown) => Promise<Answer>;

/** Returns a function that answers the requests in `paths`, and passes all others on to `otherwise`. */
export const routeRequests =
  (paths: Paths, otherwise: Ask): Ask =>
  <Answer>(method: string, path: string, body?: unknown) => {
    const [pathname = '', search] = path.split('?');
    const [, id] = /\/(\d+)(?:\/|$)/.exec(pathname) ?? [];
    const answer = paths[`${method} ${id ? pathname.replace(id, ':id') : pathname}`];
    if (!answer) return otherwise<Answer>(method, path, body);
    const asked = { id: localId(Number(id)), query: new URLSearchParams(search), body: body ?? {} };
    return answer(asked as PhoneRequest) as Promise<Answer>;
  };

/** Makes the members of `ZvApi` that take any path. */
export const requestMethods = (ask: Ask) =>
  ({
    get: (path) => ask('GET', path),
    post: (path, body) => ask('POST', path, body),
    put: (path, body) => ask('PUT', path, body),
    patch: (path, body) => ask('PATCH', path, body),
    del: (path) => ask('DELETE', path),
  }) satisfies Partial<ZvApi>;
