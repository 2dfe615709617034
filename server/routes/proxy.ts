/*
 * Relays requests to food services, to Open Food Facts for contributions, and to a person's own
 * recipe server. Each route checks the target first and then calls ask, which sets a time limit,
 * turns failures into refusals and accepts only JSON. The client gets the other server's status
 * and text unchanged. Only the food lookups are cached, in memory.
 */
import { Hono, type Context as Request } from 'hono';
import { HTTPException } from 'hono/http-exception';
import { DAY, SECOND } from '@/domain/lengths-of-time';
import { SERVICES } from '@/domain/services';
import { SaidError } from '@/domain/text-key';
import { Rests } from '@/domain/too-many-requests';
import about from '../../package.json' with { type: 'json' };
import type { Context, Env } from '../context';
import { readAll, bodyOf, maybe, oneOf, refuse, refuseFor, text } from '../input';
import { fetchOutside } from '../fetch-outside';

const ASKED = ['openFoodFacts', 'openFoodFactsSearch', 'foodDataCentral'] as const;
const MOST_KEPT = 1000;
/** The size of all kept answers together, in characters. */
const LARGEST = 30_000_000;
const PATIENCE = 20 * SECOND;
const AGENT = `Zelvora/${about.version} (self-hosted)`;

interface Answer {
  status: number;
  body: string;
}
interface CachedAnswer extends Answer {
  at: number;
}

/**
 * The three routes share this one object, while each call of proxy makes its own cache.
 */
const rests = new Rests(Date.now);

async function read(url: string, options: RequestInit) {
  const response = await fetchOutside(url, options);
  const { status, headers } = response;
  return { status, headers: Object.fromEntries(headers), data: await response.text() };
}

/** Returns another server's answer if it is JSON. Redirects are not followed. */
async function ask(
  url: string,
  { headers, ...options }: RequestInit & { headers?: Record<string, string> } = {},
): Promise<Answer> {
  const { host } = new URL(url);
  // The caller's headers come last and may replace the defaults. A followed redirect could lead
  // away from the address that the routes have checked, so it is returned as an answer of its own.
  const request = {
    ...options,
    headers: { Accept: 'application/json', 'User-Agent': AGENT, ...headers },
    redirect: 'manual',
    signal: AbortSignal.timeout(PATIENCE),
  } as const;
  const { status, data: body } = await rests
    .ask(url, () => read(url, request))
    .catch((error: Error) => {
      // A refusal passes through as it is, and a SaidError becomes a 429. Anything else, such as a
      // timeout, becomes a 502 that names the host.
      if (error instanceof HTTPException) throw error;
      if (error instanceof SaidError) refuseFor(error, 429);
      return refuse('server.silent_because', 502, { host, message: error.message });
    });
  // Parsing is only a test, as the text itself is passed on. The status isn't judged, so a 404
  // with a JSON body reaches the client as a 404.
  try {
    JSON.parse(body);
  } catch {
    refuse('server.answered_without_json', 502, { host, status });
  }
  return { status, body };
}

const pass = (c: Request, { status, body }: Answer) =>
  c.body(body, status as 200, { 'Content-Type': 'application/json' });

/**
 * Passes requests on to food services, because browsers may not ask them directly. The services
 * allow few requests a minute from one address, which a whole household shares, so answers are kept
 * for a day.
 */
export function proxy({ services: { releases: _, ...services } = SERVICES }: Context) {
  // The order in which a Map keeps its entries decides which one is dropped first. Entries and
  // size must change together: forget subtracts a body's length, and the handler adds it.
  const cache = new Map<string, CachedAnswer>();
  let size = 0;
  function forget(url: string): void {
    size -= cache.get(url)?.body.length ?? 0;
    cache.delete(url);
  }
  // The address is compared in its parsed form, with '..' resolved. The added slash matters: a
  // service at '/api' doesn't let '/api2' pass.
  const isKnown = (url: string) =>
    URL.canParse(url) && ASKED.some((name) => new URL(url).href.startsWith(`${services[name]}/`));

  return new Hono<Env>().get('/', async (c) => {
    const url = c.req.query('url') ?? '';
    if (!isKnown(url)) refuse('server.only_food_services', 403);
    const known = cache.get(url);
    // A live request skips the kept answer, but its result still replaces it.
    if (known && c.req.query('live') !== '1' && Date.now() - known.at < DAY) return pass(c, known);
    const answer = await ask(url);
    // This runs after ask, so the old answer survives if ask throws. Removing it first keeps its
    // length from being counted twice and puts the new answer at the end of the order.
    forget(url);
    if (answer.status === 200) {
      cache.set(url, { ...answer, at: Date.now() });
      size += answer.body.length;
    }
    // Drops the oldest entries first. An answer that alone exceeds LARGEST empties the whole
    // cache, itself included; size is then 0 and the loop ends. The client still gets it.
    while (cache.size > MOST_KEPT || size > LARGEST) forget(cache.keys().next().value!);
    return pass(c, answer);
  });
}

/**
 * The name becomes part of the address that is asked, so only these two are let through.
 */
const FORMS = ['product_jqm2.pl', 'product_image_upload.pl'];

/** Adds products to Open Food Facts with the server's account, for people who have none there. */
export const contributions = ({ services = SERVICES }: Context) =>
  new Hono<Env>().post('/:form', async (c) => {
    const form = c.req.param('form');
    if (!FORMS.includes(form)) refuse('server.nothing_here', 404);
    const { OFF_USERNAME, OFF_PASSWORD } = process.env;
    if (!OFF_USERNAME || !OFF_PASSWORD) refuse('server.off_account_needed');
    const body = await c.req.formData();
    // set replaces fields of the same name that the client sent, so the server's account is the
    // one used.
    body.set('user_id', OFF_USERNAME!);
    body.set('password', OFF_PASSWORD!);
    return pass(c, await ask(`${services.openFoodFacts}/cgi/${form}`, { method: 'POST', body }));
  });

/** Passes requests on to somebody's own recipe server, with their token. */
export const recipeProxy = () =>
  new Hono<Env>().post('/', async (c) => {
    const body = await bodyOf(c);
    const { baseUrl, token, path, method } = readAll(body, {
      baseUrl: text,
      token: text,
      path: text,
      method: maybe(oneOf('GET', 'POST')),
    });
    const base = baseUrl.replace(/\/+$/, '');
    if (!/^https?:\/\//i.test(base) || !URL.canParse(base + path)) refuse('server.no_address');
    const url = new URL(base + path);
    const home = new URL(base);
    // Checked after parsing: with a base path of '/food', the path '/../api/x' becomes '/api/x'
    // and is refused. The comparison of origins stops a path that would lengthen the host name.
    const isInside = url.pathname.startsWith(`${home.pathname.replace(/\/$/, '')}/api/`);
    if (url.origin !== home.origin || !isInside) refuse('server.only_api_paths');
    return pass(
      c,
      await ask(url.href, {
        method: method ?? 'GET',
        headers: { Authorization: `Bearer ${token}` },
      }),
    );
  });
