import { deleteCookie, getCookie, setCookie } from 'hono/cookie';
import { cors } from 'hono/cors';
import { createMiddleware } from 'hono/factory';
import type { Context as Request, MiddlewareHandler } from 'hono';
import { DAY, HOUR, MINUTE, SECOND } from '@/domain/lengths-of-time';
import { NOBODY } from './accounts';
import type { Context, Env } from './context';
import { isOn } from './environment';
import { refuse } from './input';
import { isSameSecret } from './passwords';

export const SESSION_COOKIE = 'zv_token';
export const reads = (method: string) => /^(GET|HEAD|OPTIONS)$/.test(method);
const hostOf = (origin = '') => (URL.canParse(origin) ? new URL(origin).host : '');
export const bearerOf = (c: Request) => c.req.header('authorization')?.match(/^Bearer (.+)$/)?.[1];
export const isOnThisDevice = (host: string) =>
  /^(localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/.test(host);

/**
 * Returns the host or protocol that the browser has used, if a proxy says so. If there are several
 * proxies, the first one knows.
 */
const forwarded = (c: Request, what: 'host' | 'proto') =>
  c.req.header(`x-forwarded-${what}`)?.split(',')[0]!.trim();
const calledHost = (c: Request) => forwarded(c, 'host') ?? c.req.header('host');

/**
 * Returns whether a request comes from a page of this server. If the browser doesn't say so, the
 * page's address decides.
 */
export function isOwnPage(c: Request): boolean {
  const origin = c.req.header('origin');
  const site = c.req.header('sec-fetch-site');
  if (site) return site === 'same-origin' || site === 'none';
  return !origin || hostOf(origin) === calledHost(c);
}

/**
 * Returns whether somebody came here from a page of this server. If the browser doesn't say so, the
 * address of the previous page decides.
 */
export const comesFromOwnPage = (c: Request): boolean =>
  c.req.header('sec-fetch-site')
    ? c.req.header('sec-fetch-site') === 'same-origin'
    : hostOf(c.req.header('referer')) === calledHost(c);

const allowOrigin = (credentials: boolean) =>
  cors({
    origin: (origin) => origin,
    credentials,
    allowMethods: ['GET', 'POST', 'PUT', 'PATCH', 'DELETE'],
    allowHeaders: ['Content-Type', 'Authorization', 'X-CSRF-Token', 'X-Request-ID'],
    maxAge: (10 * MINUTE) / SECOND,
  });
const allowApp = allowOrigin(true);
const allowOthers = allowOrigin(false);

/**
 * Lets pages of other addresses send requests, because the phone's app is such a page: its address is
 * `https://localhost`. Only there do browsers send cookies, too, such as one that a proxy before this server
 * demands. `identify` decides which requests are accepted. Programs that aren't pages name no origin.
 */
export const crossOrigin: MiddlewareHandler = (c, next) => {
  const origin = c.req.header('origin');
  if (!origin) return next();
  return (isOnThisDevice(hostOf(origin)) ? allowApp : allowOthers)(c, next);
};

/**
 * Finds out who has sent a request: a phone by its token, a browser by its cookie. The cookie
 * counts only for this server's own pages. On a server without accounts anybody could ask, so there
 * only its own pages may do so, and apps on the same device.
 */
export const identify = ({ accounts }: Context) =>
  createMiddleware<Env>(async (c, next) => {
    const own = isOwnPage(c);
    if (!own && !accounts.exist() && !isOnThisDevice(hostOf(c.req.header('origin'))))
      refuse('server.other_site', 403);
    const token = bearerOf(c) ?? (own ? getCookie(c, SESSION_COOKIE) : undefined);
    const session = token ? accounts.session(token) : undefined;
    c.set('session', session);
    c.set('owner', session?.account.id ?? NOBODY);
    await next();
  });

/**
 * Refuses a write of a browser that lacks the CSRF token. Only this server's own pages can read
 * this token.
 */
export function checkWrite(c: Request<Env>): void {
  const session = c.get('session');
  if (!session || reads(c.req.method) || bearerOf(c)) return;
  if (!isSameSecret(c.req.header('x-csrf-token') ?? '', session.csrf))
    refuse('server.page_out_of_date', 403);
}

export const onlySignedIn = ({ accounts }: Context) =>
  createMiddleware<Env>(async (c, next) => {
    const signedIn = c.get('session') || !accounts.exist();
    if (!signedIn && getCookie(c, SESSION_COOKIE) && !isOwnPage(c))
      refuse('server.other_site_session', 403);
    if (!signedIn) refuse('server.sign_in_first', 401);
    checkWrite(c);
    await next();
  });

/** Returns this server's address as the browser sees it, also behind a proxy. */
export function originOf(c: Request): string {
  const { protocol, host } = new URL(c.req.url);
  return `${forwarded(c, 'proto') ?? protocol.slice(0, -1)}://${calledHost(c) ?? host}`;
}

/**
 * Returns whether a browser sends its cookie over https only. On the server's own machine it
 * needn't.
 */
export function secureCookies(c: Request): boolean {
  if (isOn('INSECURE_COOKIES')) return false;
  return forwarded(c, 'proto') === 'https' || !isOnThisDevice(c.req.header('host') ?? '');
}

export function setSessionCookie(c: Request, { basePath }: Context, token: string, hours: number) {
  setCookie(c, SESSION_COOKIE, token, {
    path: `${basePath}/`,
    httpOnly: true,
    sameSite: 'Lax',
    secure: secureCookies(c),
    // "Never expires" is as long as browsers keep a cookie.
    maxAge: Math.min(hours * HOUR || Infinity, 400 * DAY) / SECOND,
  });
}

/** Does nothing for pages of other sites, which could sign people out otherwise. */
export function deleteSessionCookie(c: Request, { basePath }: Context): void {
  if (isOwnPage(c)) deleteCookie(c, SESSION_COOKIE, { path: `${basePath}/` });
}
