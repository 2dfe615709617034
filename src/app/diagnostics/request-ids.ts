import { newUuid } from '@/platform/random';
import { getServerUrl, isNative } from '../runtime';
import { takeAsked } from './asked-early';
import { isVerboseLogging } from './lines';

/** Each request to the server gets an id, so that its lines can be found in the logs of both sides. */

const HEADER = 'X-Request-ID';
const WELL_FORMED = /^[A-Za-z0-9._:-]{1,128}$/;

/** Returns the address of a request to the app's own server, and null for any other. */
function apiRequest(address: string): URL | null {
  try {
    const url = new URL(address, location.href);
    if (!/(^|\/)api(\/|$)/.test(url.pathname)) return null;
    if (url.origin === location.origin) return url;
    const server = isNative && getServerUrl();
    if (!server) return null;
    const { origin, pathname } = new URL(server);
    const api = `${pathname.replace(/\/$/, '')}/api`;
    const within = url.pathname === api || url.pathname.startsWith(`${api}/`);
    return url.origin === origin && within ? url : null;
  } catch {
    return null;
  }
}

/** The address of an invitation opens an account, so it must not be logged. */
const loggable = (path: string) => path.replace(/(\/invites\/)[^/]+/, '$1•••');

let installed = false;

export function installRequestIdFetch(): void {
  const send = window.fetch?.bind(window);
  if (installed || !send) return;
  installed = true;
  window.fetch = async (input, options) => {
    const asked = input instanceof Request ? input : null;
    const url = apiRequest(asked ? asked.url : String(input));
    if (!url) return send(input, options);

    const early = takeAsked(String(input));
    const headers = new Headers(asked?.headers);
    new Headers(options?.headers).forEach((value, name) => headers.set(name, value));
    const sentId = headers.get(HEADER);
    const id = early?.id ?? (sentId && WELL_FORMED.test(sentId) ? sentId : newUuid());
    headers.set(HEADER, id);

    const method = (options?.method ?? asked?.method ?? 'GET').toUpperCase();
    const begun = performance.now();
    const line = (id: string, end: string) => {
      const took = Math.round(performance.now() - begun);
      return `[http] request_id=${id} ${method} ${loggable(url.pathname)} → ${end} (${took}ms)`;
    };
    try {
      const { signal } = options ?? {};
      if (early) signal?.addEventListener('abort', () => early.limit.abort(signal.reason));
      const answer = await (early?.answer ?? send(input, { ...options, headers }));
      const ended = line(answer.headers.get(HEADER) ?? id, String(answer.status));
      if (!answer.ok) console.warn(ended);
      else if (isVerboseLogging()) console.debug(ended);
      return answer;
    } catch (error) {
      console.warn(`${line(id, 'failed')}: ${(error as Error)?.message || String(error)}`);
      throw error;
    }
  };
}
