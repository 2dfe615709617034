import type { HttpBindings } from '@hono/node-server';
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import { Hono, type Context as Request } from 'hono';
import { createMiddleware } from 'hono/factory';
import { pause } from '@/platform/pause';
import type { Context } from '../../server/context';
import { provider } from './sign-in-provider';

export interface LoggedRequest {
  method: string;
  /** The path with its query, but without the base path. */
  path: string;
  body: unknown;
  /** The status of the answer, or 0 as long as there is none. */
  status: number;
}

interface Fault {
  route: RegExp;
  times: number;
  before?: () => Promise<void>;
  instead?: (c: Request) => Response;
  after?: (c: Request) => Promise<Response | void>;
  end?: () => void;
}

function readable(text: string): unknown {
  try {
    return JSON.parse(text || 'null');
  } catch {
    return text;
  }
}

/** Returns the pattern of a route such as "PUT /api/diary/:date". */
const patternOf = (route: string) =>
  new RegExp(`^${route.replace(/:\w+/g, '[^/]+').replace(/\*/g, '.*')}$`);

/**
 * What can go wrong between a client and its server, for tests. A route is written as in
 * "PUT /api/diary/:date". Every fault lasts until the function that it answers is called, or for as
 * many requests as `times` says.
 *
 *     const heal = server.faults.answer('GET /api/auth/me', 503, { error: 'Not now' });
 */
export class Faults {
  readonly requests: LoggedRequest[] = [];
  /** A request that was delayed until the server had stopped finds no database. */
  hasStopped = false;
  #faults = new Set<Fault>();
  #refusals = new Map<string, string>();

  /** The request waits before the server does anything. */
  delay(route: string, ms: number, times = Infinity) {
    const before = () => pause(ms);
    return this.#add({ route: patternOf(route), times, before });
  }

  /** The server does everything, but its answer waits until the fault ends. */
  hold(route: string, times = Infinity) {
    let end = () => {};
    const ended = new Promise<void>((resolve) => (end = resolve));
    return this.#add({ route: patternOf(route), times, after: () => ended, end });
  }

  /** The server does nothing and gives this answer: an object as JSON, a text as a page, as proxies do. */
  answer(
    route: string,
    status: number,
    body: object | string,
    times = Infinity,
    more: Record<string, string> = {},
  ) {
    const [text, type] =
      typeof body === 'string' ? [body, 'text/html'] : [JSON.stringify(body), 'application/json'];
    // Answers of unknown length are packed. If such a request is given up just as its answer ends, Node never
    // tells who waits for it.
    const length = String(Buffer.byteLength(text));
    const headers = { 'Content-Type': type, 'Content-Length': length, ...more };
    const instead = (c: Request) => c.newResponse(text, status as 200, headers);
    return this.#add({ route: patternOf(route), times, instead });
  }

  /**
   * The server does everything, but the connection breaks before any answer. Browsers then send the
   * request again by themselves.
   */
  breakConnection(route: string, times = Infinity) {
    return this.#add({ route: patternOf(route), times, after: reset });
  }

  /** The server does everything, but the client gets only the beginning of the answer. */
  loseAnswer(route: string, times = Infinity) {
    return this.#add({ route: patternOf(route), times, after: hangUp });
  }

  /** The server refuses one table of each push. */
  refuseTable(table: string, error = `No ${table} today.`) {
    this.#refusals.set(table, error);
    return () => void this.#refusals.delete(table);
  }
  refusalOf = (table: string) => this.#refusals.get(table);

  /** Ends every fault. */
  clear(): void {
    for (const fault of this.#faults) fault.end?.();
    this.#faults.clear();
    this.#refusals.clear();
  }

  #add(fault: Fault) {
    this.#faults.add(fault);
    return () => {
      fault.end?.();
      this.#faults.delete(fault);
    };
  }

  #hitting(request: string): Fault[] {
    const hitting = [...this.#faults].filter(
      ({ route, times }) => times > 0 && route.test(request),
    );
    for (const fault of hitting) fault.times -= 1;
    return hitting;
  }

  /** Runs before every route. */
  middleware = createMiddleware(async (c, next) => {
    const { pathname, search } = new URL(c.req.url);
    const path = pathname.slice(Math.max(0, pathname.indexOf('/api/')));
    const isJson = c.req.header('content-type')?.includes('json');
    const body = isJson ? readable(await c.req.text()) : undefined;
    const logged = { method: c.req.method, path: path + search, body, status: 0 };
    this.requests.push(logged);
    const faults = this.#hitting(`${c.req.method} ${path}`);
    for (const { before } of faults) await before?.();
    if (this.hasStopped) return c.newResponse(null, 503);
    const instead = faults.find((fault) => fault.instead)?.instead;
    if (instead) c.res = instead(c);
    else await next();
    logged.status = c.res.status;
    for (const { after } of faults) c.res = (await after?.(c)) ?? c.res;
  });

  /**
   * Serves tests in another process, which send the name and the arguments of a method: `{"do":
   * "delay", "with": ["GET /api/foods", 500]}`.
   */
  routes = (context: Context) =>
    new Hono()
      .route('/provider', provider(context))
      .get('/requests', (c) => c.json(this.requests))
      .post('/', async (c) => {
        const asked: { do: string; with?: unknown[] } = await c.req.json();
        const name = COMMANDS.find((command) => command === asked.do);
        if (!name) return c.json({ error: `One of ${COMMANDS.join(', ')}.` }, 400);
        Reflect.apply(this[name], this, asked.with ?? []);
        return c.json({ ok: true });
      });
}
const COMMANDS = [
  'delay',
  'hold',
  'answer',
  'breakConnection',
  'loseAnswer',
  'refuseTable',
  'clear',
] as const;

async function reset(c: Request<{ Bindings: HttpBindings }>): Promise<Response> {
  c.env.outgoing.socket?.resetAndDestroy();
  return RESPONSE_ALREADY_SENT;
}

/** Breaks the connection in the middle of the answer, so that browsers don't repeat the request. */
async function hangUp(c: Request<{ Bindings: HttpBindings }>): Promise<Response> {
  const { outgoing } = c.env;
  if (outgoing.headersSent) return RESPONSE_ALREADY_SENT;
  // The session's cookie is lost, too.
  c.res.headers.delete('set-cookie');
  outgoing.writeHead(200, { ...Object.fromEntries(c.res.headers), 'content-length': '1000' });
  await new Promise<void>((resolve) => outgoing.write('{', () => resolve()));
  outgoing.destroy();
  return RESPONSE_ALREADY_SENT;
}
