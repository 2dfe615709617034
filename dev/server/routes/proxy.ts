import { Hono, type Context as Request } from 'hono';
import { SERVICES } from '@/domain/services';
import { version } from '../../../package.json';
import type { Context, Env } from '../context';
import { all, bodyOf, maybe, oneOf, refuse, text } from '../input';

const DAY = 24 * 3_600_000;
const MOST_KEPT = 1000;
const PATIENCE = 20_000;
const AGENT = `Zelvora/${version} (self-hosted)`;

interface Answer {
  status: number;
  body: string;
}
interface Kept extends Answer {
  at: number;
}

/** What another server says, as long as it is JSON. Where it would send us elsewhere, nobody goes. */
async function ask(
  url: string,
  method = 'GET',
  headers: Record<string, string> = {},
): Promise<Answer> {
  const response = await fetch(url, {
    method,
    headers: { Accept: 'application/json', 'User-Agent': AGENT, ...headers },
    redirect: 'manual',
    signal: AbortSignal.timeout(PATIENCE),
  }).catch((error: Error) => refuse(`${new URL(url).host} did not answer: ${error.message}`, 502));
  const body = await response.text();
  try {
    JSON.parse(body);
  } catch {
    refuse(`${new URL(url).host} answered ${response.status} without JSON.`, 502);
  }
  return { status: response.status, body };
}

const pass = (c: Request, { status, body }: Answer) =>
  c.body(body, status as 200, { 'Content-Type': 'application/json' });

/**
 * The food services, for pages that may not ask them themselves. They allow few requests a minute for
 * one address, which a household shares: so answers are kept for a day.
 */
export function proxy({ services = SERVICES }: Context) {
  const kept = new Map<string, Kept>();
  const isKnown = (url: string) =>
    URL.canParse(url) &&
    Object.values(services).some((one) => new URL(url).href.startsWith(`${one}/`));

  return new Hono<Env>().get('/', async (c) => {
    const url = c.req.query('url') ?? '';
    if (!isKnown(url)) refuse('Only the food services are asked here.', 403);
    const known = kept.get(url);
    if (known && c.req.query('live') !== '1' && Date.now() - known.at < DAY) return pass(c, known);
    const answer = await ask(url);
    kept.delete(url);
    if (answer.status === 200) kept.set(url, { ...answer, at: Date.now() });
    if (kept.size > MOST_KEPT) kept.delete(kept.keys().next().value!);
    return pass(c, answer);
  });
}

/** A recipe server at home, asked with its owner's token. */
export const recipeProxy = () =>
  new Hono<Env>().post('/', async (c) => {
    const body = await bodyOf(c);
    const { baseUrl, token, path, method } = all(body, {
      baseUrl: text,
      token: text,
      path: text,
      method: maybe(oneOf('GET', 'POST')),
    });
    const base = baseUrl.replace(/\/+$/, '');
    if (!/^https?:\/\//i.test(base) || !URL.canParse(base + path)) refuse('This is no address.');
    const url = new URL(base + path);
    const home = new URL(base);
    const isInside = url.pathname.startsWith(`${home.pathname.replace(/\/$/, '')}/api/`);
    if (url.origin !== home.origin || !isInside) refuse('Only paths under /api/ are asked here.');
    return pass(c, await ask(url.href, method ?? 'GET', { Authorization: `Bearer ${token}` }));
  });
