import { finished } from 'node:stream/promises';
import type { HttpBindings } from '@hono/node-server';
import type { Context, MiddlewareHandler } from 'hono';
import { getCookie } from 'hono/cookie';
import { MINUTE } from '@/domain/lengths-of-time';
import { digest } from './passwords';
import { bearerOf, reads, SESSION_COOKIE } from './session';

const REMEMBERED = 10 * MINUTE;
/** Nobody can fill the memory with answers. */
const MOST = 300;
/** In bytes. Nobody writes more to sign in. */
const LONGEST_FORM = 50_000;
/** These requests change nothing, and their answers are long or begin before anybody knows their end. */
const ONLY_ASKS = /\/(proxy|chat)$/;

interface Answered {
  token?: string;
  form: string;
  answer: Promise<Response | undefined>;
}
type Request = Context<{ Bindings: HttpBindings }>;

/** Programs may give one id to several requests. Only browsers name the origin of a change. */
const idOfChange = ({ req }: Request) =>
  reads(req.method) || !req.header('origin') || ONLY_ASKS.test(req.path)
    ? undefined
    : req.header('x-request-id');

/** For addresses at which people come back from another site. Each of them works once. */
export const answerReturns = () => answerRepeated(({ req }) => `back with ${req.header('cookie')}`);

/**
 * If an answer is lost, the same request may come again. Browsers do that by themselves if nothing
 * of the answer had arrived, also with a request that changes something; otherwise the page or its
 * person tries again. By then the server has done it: the link is used up, the name is taken. So it
 * only gives the same answer again.
 */
export function answerRepeated(
  idOf: (c: Request) => string | undefined = idOfChange,
): MiddlewareHandler<{ Bindings: HttpBindings }> {
  const known = new Map<string, Answered>();

  return async (c, next) => {
    const id = idOf(c);
    if (!id) return next();
    const token = bearerOf(c) ?? getCookie(c, SESSION_COOKIE);
    const request = JSON.stringify([id, c.req.method, c.req.url]);
    const first = known.get(request);
    // Ids stand in logs, so an id alone opens nothing. Whoever had no session may have got one with
    // the first answer.
    const isAgain =
      first && (first.token ? first.token === token : first.form === (await formOf(c)));
    const before = isAgain && (await first.answer);
    if (before) {
      // Browsers listen only after they have sent everything, which takes a while for a photo.
      await finished(c.env.incoming.resume());
      return before.clone();
    }

    const form = token ? '' : await formOf(c);
    if (form === undefined) return next();
    let note = (_?: Response) => {};
    const answer = new Promise<Response | undefined>((resolve) => (note = resolve));
    const mine = { token, form, answer };
    known.set(request, mine);
    if (known.size > MOST) known.delete(known.keys().next().value!);
    const forget = () => known.get(request) === mine && known.delete(request);
    await next();
    if (c.res.status < 400) {
      note(c.res.clone());
      setTimeout(forget, REMEMBERED).unref();
    } else {
      // A refused request has changed nothing, so it is simply tried again.
      note();
      forget();
    }
  };
}

/**
 * Returns a trace of what proves who asks while there is no session yet: a password, or a link's
 * secret. Returns nothing if it is too long to be read here.
 */
async function formOf({ req }: Request): Promise<string | undefined> {
  if (!req.path.includes('/auth/') || !req.header('content-type')?.includes('json')) return '';
  const isShort = Number(req.header('content-length')) <= LONGEST_FORM;
  return isShort ? digest(await req.text()) : undefined;
}
