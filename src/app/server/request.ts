import { apiUrl, getAuthToken, getServerUrl, isNative } from '../runtime';
import { translate } from '@/i18n';
import type { Values } from '@/i18n/format';
import { patience } from './patience';
import { tellSessionRefused } from './refused';

interface Details {
  status?: number;
  reason?: string;
  cause?: unknown;
  offline?: boolean;
}

/** With these a proxy, or the server itself, puts a request off. */
const LATER = [401, 408, 425, 429];

/** The server didn't answer, or refused a request. `offline` tells which of the two it was. */
export class ServerError extends Error {
  override name = 'ServerError';
  readonly status?: number;
  /** The server was away, or no longer knew who asked. The same request may succeed later. */
  readonly offline: boolean;
  /** The server's own words. */
  readonly reason?: string;
  constructor(message: string, { status, reason, cause, offline }: Details = {}) {
    super(message, { cause });
    this.status = status;
    this.reason = reason;
    this.offline = offline ?? (!reason && (!status || status >= 500 || LATER.includes(status)));
  }
}

export interface RequestOptions {
  /** Sent as JSON, or as it stands when it is a form. */
  body?: unknown;
  /** Milliseconds without a word from the server until the request is given up. */
  timeout?: number;
  signal?: AbortSignal;
  /** false for the calls that open a session: they carry none. */
  session?: boolean;
  headers?: Record<string, string>;
  /** Another server than the one in use, by its address. */
  server?: string;
  /** Arrives also when the page is left meanwhile. */
  keepalive?: boolean;
}

/** Says who asks: a phone by its token, a browser by its cookie and, on writes, by the token beside it. */
export function sessionHeaders(method: string): Record<string, string> {
  if (isNative) {
    const token = getServerUrl() && getAuthToken();
    return token ? { Authorization: `Bearer ${token}` } : {};
  }
  const csrf = /^(GET|HEAD|OPTIONS)$/.test(method) ? null : localStorage.getItem('zv:csrf');
  return csrf ? { 'X-CSRF-Token': csrf } : {};
}

/**
 * The server always answers JSON. A page in its place is from something in between, a proxy or a hotel's
 * sign-in: it says nothing of the session or of what was asked, but that the server is away, or that
 * the way there is too narrow.
 */
const saysSomething = (status: number) => status >= 500 || status === 413;

/** The reason in the person's language where the catalogs have its code, else as the server says it. */
function wordsOf(answer: unknown): string | undefined {
  const { error, code, values } = (answer ?? {}) as {
    error?: unknown;
    code?: string;
    values?: Values;
  };
  if (typeof error !== 'string' || !error) return undefined;
  return code?.startsWith('server.') ? translate(code, values, error) : error;
}

/** Requests that were sent ahead, by path: whoever asks next for the same gets their answer. */
const ahead = new Map<string, Promise<unknown>>();

export const forgetAhead = () => ahead.clear();

/** Asks what somebody will ask in a moment, while the page still gets ready for the answer. */
export function askAhead(path: string): void {
  const answer = send('GET', path);
  // Whoever takes the answer handles its failure.
  answer.catch(() => {});
  ahead.set(path, answer);
  setTimeout(() => ahead.delete(path), 8000);
}

/** The one way to the server. Nothing else calls `fetch` on it. */
export function request<Answer>(
  method: string,
  path: string,
  options: RequestOptions = {},
): Promise<Answer> {
  // What was true before a change may not be after it.
  if (method !== 'GET') forgetAhead();
  const early = options.server ? undefined : ahead.get(path);
  ahead.delete(path);
  return (early ?? send(method, path, options)) as Promise<Answer>;
}

async function send<Answer>(
  method: string,
  path: string,
  { body, timeout = 8000, signal, session = true, headers, server, keepalive }: RequestOptions = {},
): Promise<Answer> {
  const form = body instanceof FormData;
  const sent = form ? body : body == null ? undefined : JSON.stringify(body);
  const limit = patience(timeout, sent);
  let response: Response;
  let text: string;
  try {
    response = await fetch(server ? server + path : apiUrl(path), {
      method,
      keepalive,
      headers: {
        ...(body != null && !form && { 'Content-Type': 'application/json' }),
        ...(session && sessionHeaders(method)),
        ...headers,
      },
      credentials: 'include',
      cache: 'no-store',
      body: sent,
      signal: signal ? AbortSignal.any([signal, limit.signal]) : limit.signal,
    });
    text = await limit.read(response);
  } catch (cause) {
    throw new ServerError((cause as Error).message, { cause });
  } finally {
    limit.end();
  }
  const { status } = response;
  let answer: unknown;
  try {
    answer = JSON.parse(text);
  } catch (cause) {
    if (saysSomething(status))
      throw new ServerError(translate('errors.status', { status }), { status, cause });
    throw new ServerError(translate('errors.other_answer'), { cause });
  }
  if (response.ok) return answer as Answer;
  const reason = wordsOf(answer);
  const offline = (status === 401 && session) || undefined;
  if (offline) tellSessionRefused(path);
  const message = reason ?? translate('errors.status', { status });
  throw new ServerError(message, { status, reason, offline });
}
