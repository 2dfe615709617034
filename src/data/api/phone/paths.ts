import { localId, type LocalId } from '@/domain/ids';
import type { ZvApi } from '../contract';

interface Asked {
  /** Of "/api/fasts/:id". */
  id: LocalId;
  query: URLSearchParams;
  body: object;
}
/** What this phone answers itself: "GET /api/fasts/active" and the like. */
export type Paths = Record<string, (asked: Asked) => Promise<unknown>>;
export type Ask = <Answer>(method: string, path: string, body?: unknown) => Promise<Answer>;

/** The way into a table of paths; all others are for `otherwise`. */
export const route =
  (paths: Paths, otherwise: Ask): Ask =>
  <Answer>(method: string, path: string, body?: unknown) => {
    const [pathname = '', search] = path.split('?');
    const [, id] = /\/(\d+)(?:\/|$)/.exec(pathname) ?? [];
    const answer = paths[`${method} ${id ? pathname.replace(id, ':id') : pathname}`];
    if (!answer) return otherwise<Answer>(method, path, body);
    const asked = { id: localId(Number(id)), query: new URLSearchParams(search), body: body ?? {} };
    return answer(asked as Asked) as Promise<Answer>;
  };

/** The generic members of `ZvApi`. */
export const generic = (ask: Ask) =>
  ({
    get: (path) => ask('GET', path),
    post: (path, body) => ask('POST', path, body),
    put: (path, body) => ask('PUT', path, body),
    patch: (path, body) => ask('PATCH', path, body),
    del: (path) => ask('DELETE', path),
  }) satisfies Partial<ZvApi>;
