/*
 * Carries out HTTP requests for the page outside the browser. The verb methods only fix `method`;
 * they all end in `#request`, which builds the address, fails if the device is offline, and adds
 * the cookies that `Cookies` has for that address. After the fetch it hands new cookies back to
 * `Cookies`. `bodyOf` picks the form in which data is sent, and `dataOf` picks the form in which
 * the page gets the answer.
 */
import type { Device } from '../device';
import { Plugin } from '../plugin';
import type { Cookies } from './cookies';

interface Request {
  url: string;
  method?: string;
  headers?: Record<string, string>;
  params?: Record<string, string | string[]>;
  /** A text, or a value that is sent as JSON. If `dataType` is "file", it is base64. */
  data?: unknown;
  dataType?: 'file' | 'formData';
  responseType?: 'text' | 'json' | 'arraybuffer' | 'blob' | 'document';
  connectTimeout?: number;
  readTimeout?: number;
  disableRedirects?: boolean;
}

/**
 * Requests that the phone sends itself. They come from no page, so they have no origin, and cookies
 * of their own.
 */
export class Http extends Plugin {
  readonly name = 'CapacitorHttp';

  constructor(
    device: Device,
    private readonly cookies: Cookies,
  ) {
    super(device);
  }

  readonly methods = {
    request: (options: Request) => this.#request(options),
    get: (options: Request) => this.#request({ ...options, method: 'GET' }),
    post: (options: Request) => this.#request({ ...options, method: 'POST' }),
    put: (options: Request) => this.#request({ ...options, method: 'PUT' }),
    patch: (options: Request) => this.#request({ ...options, method: 'PATCH' }),
    delete: (options: Request) => this.#request({ ...options, method: 'DELETE' }),
  };

  async #request(options: Request) {
    const url = new URL(options.url);
    // An array repeats its name: `{ tag: ['a', 'b'] }` adds `tag=a&tag=b` behind whatever query
    // the address already has.
    for (const [name, value] of Object.entries(options.params ?? {}))
      for (const each of [value].flat()) url.searchParams.append(name, each);
    if (!this.device.surroundings.online)
      throw new Error(
        `Unable to resolve host "${url.hostname}": No address associated with hostname`,
      );

    const headers = new Headers(options.headers);
    const cookies = this.cookies.header(url.href);
    // Replaces a Cookie header from the caller, but only if there are stored cookies for this
    // address.
    if (cookies) headers.set('Cookie', cookies);
    // Both limits become one for the whole exchange: 5000 and 10000 give 15000 ms, which also
    // covers reading the body. Without either the sum is 0, and there is no limit.
    const patience = (options.connectTimeout ?? 0) + (options.readTimeout ?? 0);
    const response = await fetch(url, {
      method: options.method ?? 'GET',
      headers,
      body: bodyOf(options, headers),
      redirect: options.disableRedirects ? 'manual' : 'follow',
      signal: patience ? AbortSignal.timeout(patience) : null,
    }).catch((error: Error) => {
      // Node's fetch reports a bare "fetch failed" and puts the real reason in `cause`, so that
      // one is passed on if it has a text.
      throw new Error((error.cause as Error | undefined)?.message || error.message);
    });
    // After redirects `response.url` is the last address, so the cookies are kept for the server
    // that set them there.
    this.cookies.keep(response.url || url.href, response.headers.getSetCookie());
    return {
      status: response.status,
      url: response.url,
      headers: Object.fromEntries(response.headers),
      data: await dataOf(response, options.responseType),
    };
  }
}

function bodyOf({ method = 'GET', data, dataType }: Request, headers: Headers) {
  // fetch refuses a GET or HEAD request that has a body, so data is dropped for them.
  if (data === undefined || data === null || method === 'GET' || method === 'HEAD') return null;
  if (dataType === 'formData') throw new Error('This phone sends no forms');
  if (dataType === 'file') return Buffer.from(String(data), 'base64');
  if (typeof data === 'string') return data;
  // `{ a: '1', b: '2' }` goes out as `a=1&b=2` with this header, and as JSON without it.
  if (headers.get('Content-Type')?.includes('application/x-www-form-urlencoded'))
    return new URLSearchParams(data as Record<string, string>);
  return JSON.stringify(data);
}

/**
 * Returns the content of an answer. JSON always becomes a value, whatever was asked for, and a
 * failure never becomes bytes.
 */
async function dataOf(response: Response, wanted: Request['responseType']): Promise<unknown> {
  const json = response.headers.get('Content-Type')?.includes('application/json');
  if (!json && response.ok && (wanted === 'arraybuffer' || wanted === 'blob'))
    return Buffer.from(await response.arrayBuffer()).toString('base64');
  const text = await response.text();
  if (!json && (wanted !== 'json' || !response.ok)) return text;
  try {
    return JSON.parse(text);
  } catch {
    // An answer that claims to be JSON but can't be parsed reaches the page as plain text.
    return text;
  }
}
