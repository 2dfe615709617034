import { apiUrl, getAuthToken, getServerUrl, isNative } from '../runtime';
import { allTexts, translate } from '@/i18n';
import type { TextValues } from '@/i18n/format';
import { now, nowIso } from '@/platform/clock';
import { noLongerThan } from '@/platform/pause';
import { hearAnswer } from '@/platform/server-clock';
import { sendOnce } from './once';
import { patience } from './patience';
import { tellSessionRefused } from './refused';

interface Details {
  status?: number;
  /** The server's answer, which may have its reason. */
  answer?: unknown;
  cause?: unknown;
  offline?: boolean;
}

/** With these statuses a server, or a proxy before it, refuses a request only for now. */
const LATER = [401, 408, 425, 429];

/** The server didn't answer, or refused a request. `offline` says which of the two it was. */
export class ServerError extends Error {
  override name = 'ServerError';
  readonly status?: number;
  /** Whether the server was away, or no longer knew who asked. The same request may succeed later. */
  readonly offline: boolean;
  readonly #answer: unknown;
  constructor(message: string, { status, answer, cause, offline }: Details = {}) {
    super(message, { cause });
    this.status = status;
    this.#answer = answer;
    this.offline =
      offline ?? (!this.reason && (!status || status >= 500 || LATER.includes(status)));
  }

  /**
   * The server's reason. It is put into words when it is shown, because the first requests are sent
   * before the person's language is known.
   */
  get reason(): string | undefined {
    return wordsOf(this.#answer);
  }
  /** The key of that reason among the texts. */
  get code(): unknown {
    return (this.#answer as { code?: unknown } | null | undefined)?.code;
  }
  /** The numbers and names in that reason. */
  get values(): TextValues | undefined {
    return (this.#answer as { values?: TextValues } | null | undefined)?.values;
  }
}

export interface RequestOptions {
  /** Sent as JSON, unless it is a form. */
  body?: unknown;
  /** How many milliseconds the request may wait without a sign of life from the server. */
  timeout?: number;
  signal?: AbortSignal;
  /** false for requests that open a session, because they carry none. */
  session?: boolean;
  headers?: Record<string, string>;
  /** The address of another server than the one in use. */
  server?: string;
  /** When the person made the change that a browser sends: see `serverNowIso`. */
  made?: string;
  /** Whether the request has to arrive even if the page is closed meanwhile. */
  keepalive?: boolean;
  /**
   * Whether the request must not be done twice, nor be refused because it is done. If its answer gets
   * lost, the next try gets that answer.
   */
  once?: boolean;
}

/**
 * Returns the headers that tell the server who asks. A phone sends its token. A browser sends its
 * cookie and, with changes, a second token.
 */
export function sessionHeaders(method: string): Record<string, string> {
  if (isNative) {
    const token = getServerUrl() && getAuthToken();
    return token ? { Authorization: `Bearer ${token}` } : {};
  }
  const csrf = /^(GET|HEAD|OPTIONS)$/.test(method) ? null : localStorage.getItem('zv:csrf');
  return csrf ? { 'X-CSRF-Token': csrf } : {};
}

/**
 * Returns the headers that tell the server when a change was made. By its second one the server converts
 * times of this device's clock. Phones say it in the change itself, because older servers refuse headers
 * that they don't know.
 */
const timeHeaders = (made?: string): Record<string, string> =>
  made && !isNative ? { 'X-Changed-At': made, 'X-Client-Now': nowIso() } : {};

/** When `index.html` has sent the first requests, or now. Their answers may be older than this script. */
const askedAt = () => globalThis.window?.__ZV_ASKED__?.at ?? now().getTime();

/**
 * The server always answers with JSON. Any other page comes from something in between, such as a
 * proxy or a hotel's sign-in page. It says nothing about the session or the request, only that the
 * server can't be reached or that the request is too large for the way there.
 */
const saysSomething = (status: number) => status >= 500 || status === 413;

/**
 * Returns the server's reason: in the person's language if the catalogs have its code, else in the
 * server's words.
 */
export function wordsOf(answer: unknown): string | undefined {
  const { error, code, values } = (answer ?? {}) as {
    error?: unknown;
    code?: unknown;
    values?: TextValues;
  };
  if (typeof error !== 'string' || !error) return undefined;
  return typeof code === 'string' ? translate(code, values, error) : error;
}

/** Returns the server's reason for refusing a part of what it was sent. */
export const reasonIn = (answer: unknown): string =>
  wordsOf(answer) ?? translate('errors.incomplete_answer');

/** A refusal waits at most this long for its words, in milliseconds: the network may be gone by then. */
const TEXTS_TAKE = 2000;

/**
 * Answers to requests that were sent early, by path. The next request for the same path gets the
 * answer.
 */
const ahead = new Map<string, Promise<unknown>>();

/** How many milliseconds such an answer counts. */
export const COUNTS_FOR = 8000;

export const forgetAhead = () => ahead.clear();

/** Sends a request early whose answer a screen will need in a moment, while the page still loads. */
export function askAhead(path: string): void {
  const answer = send('GET', path);
  // The caller that takes the answer handles its failure.
  answer.catch(() => {});
  ahead.set(path, answer);
  setTimeout(() => ahead.delete(path), COUNTS_FOR);
}

/** All requests to the server go through here. Nothing else calls `fetch` on it. */
export function request<Answer>(
  method: string,
  path: string,
  options: RequestOptions = {},
): Promise<Answer> {
  // An answer from before a change may be wrong after it.
  if (method !== 'GET') forgetAhead();
  if (options.once)
    return sendOnce([method, options.server, path, options.body], (headers) =>
      send(method, path, { ...options, headers: { ...options.headers, ...headers } }),
    );
  const early = options.server ? undefined : ahead.get(path);
  ahead.delete(path);
  return (early ?? send(method, path, options)) as Promise<Answer>;
}

async function send<Answer>(
  method: string,
  path: string,
  {
    body,
    timeout = 8000,
    signal,
    session = true,
    headers,
    server,
    keepalive,
    made,
  }: RequestOptions = {},
): Promise<Answer> {
  const form = body instanceof FormData;
  const sent = form ? body : body == null ? undefined : JSON.stringify(body);
  const limit = patience(timeout, sent, signal);
  const asked = askedAt();
  let response: Response;
  let text: string;
  try {
    response = await fetch(server ? server + path : apiUrl(path), {
      method,
      keepalive,
      headers: {
        ...(body != null && !form && { 'Content-Type': 'application/json' }),
        ...(session && sessionHeaders(method)),
        ...timeHeaders(made),
        ...headers,
      },
      credentials: 'include',
      cache: 'no-store',
      body: sent,
      signal: limit.signal,
    });
    if (!isNative) hearAnswer(response.headers.get('X-Server-Time'), asked);
    text = await limit.read(response);
  } catch (cause) {
    // Browsers describe a broken connection in English only.
    const isLate = limit.signal.aborted && !signal?.aborted;
    const message = isLate
      ? (cause as Error).message
      : translate('common.errors.cant_reach_server');
    throw new ServerError(message, { cause });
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
  const { code } = (answer ?? {}) as { code?: unknown };
  const isUnknown = status === 401 || code === 'server.page_out_of_date';
  const offline = (isUnknown && session) || undefined;
  if (offline) tellSessionRefused(path);
  // The first screen has only its own texts, and the server may refuse what it asks for.
  else
    await noLongerThan(
      TEXTS_TAKE,
      allTexts().catch(() => {}),
    );
  const message = wordsOf(answer) ?? translate('errors.status', { status });
  throw new ServerError(message, { status, answer, offline });
}
