import type { IncomingMessage } from 'node:http';
import { finished } from 'node:stream/promises';
import type { HttpBindings } from '@hono/node-server';
import type { Context, MiddlewareHandler } from 'hono';
import { getCookie } from 'hono/cookie';
import { MINUTE } from '@/domain/lengths-of-time';
import type { Env } from './context';
import { digest } from './passwords';
import { bearerOf, reads, SESSION_COOKIE } from './session';

const REMEMBERED = 10 * MINUTE;
/** Nobody can fill the memory with answers: neither with many, nor with long ones. */
const MOST = 300;
const MOST_BYTES = 20_000_000;
/** In bytes. Nobody writes more to sign in. */
const LONGEST_FORM = 50_000;
/** These requests change nothing, and their answers are long or begin before anybody knows their end. */
const ONLY_ASKS = /\/(proxy|chat)$/;

interface First {
  /** What proves who asks, if somebody was signed in. */
  token?: string;
  form: string;
  answer: Promise<Response | undefined>;
  /** The request itself, until it is answered. */
  incoming?: IncomingMessage;
  answeredAt: number;
  bytes: number;
}
interface Asked extends Env {
  Bindings: HttpBindings;
}
type Request = Context<Asked>;

/** Forgets what is old, and the oldest if there is too much. */
function tidy(known: Map<string, First>): void {
  const since = performance.now() - REMEMBERED;
  let [count, bytes] = [0, 0];
  for (const [request, first] of [...known].reverse()) {
    const hasRoom = count < MOST && bytes + first.bytes <= MOST_BYTES;
    if (!hasRoom || first.answeredAt < since) known.delete(request);
    else [count, bytes] = [count + 1, bytes + first.bytes];
  }
}

/** Programs may give one id to several requests. Only browsers name the origin of a change. */
const idOfChange = ({ req }: Request) =>
  reads(req.method) || !req.header('origin') || ONLY_ASKS.test(req.path)
    ? undefined
    : req.header('x-request-id');

/** Adds up how much room an answer takes. */
async function weigh(first: First, { body }: Response, known: Map<string, First>): Promise<void> {
  for await (const piece of body ?? []) {
    first.bytes += piece.length;
    tidy(known);
  }
}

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
): MiddlewareHandler<Asked> {
  const known = new Map<string, First>();

  return async (c, next) => {
    const id = idOf(c);
    if (!id) return next();
    const { incoming } = c.env;
    const token = bearerOf(c) ?? getCookie(c, SESSION_COOKIE);
    const isSignedIn = !!c.get('session');
    const form = (await formOf(c)) ?? (isSignedIn ? '' : undefined);
    if (form === undefined) return next();

    tidy(known);
    const request = JSON.stringify([id, c.req.method, c.req.url]);
    const first = known.get(request);
    // Ids stand in logs, so an id alone opens nothing. Whoever had no session may have got one with
    // the first answer.
    const isAgain = first?.form === form && (!first.token || first.token === token);
    // The line broke before the first request was here as a whole, so it has changed nothing. It must
    // not go on now.
    if (isAgain && first.incoming?.complete === false) first.incoming.destroy();
    else if (isAgain) {
      const before = await first.answer;
      if (before) {
        // Browsers listen only after they have sent everything, which takes a while for a photo.
        await finished(incoming.resume());
        return before.clone();
      }
    }

    let note = (_?: Response) => {};
    const answer = new Promise<Response | undefined>((resolve) => (note = resolve));
    const mine: First = { form, answer, incoming, answeredAt: Infinity, bytes: request.length };
    if (isSignedIn) mine.token = token;
    known.set(request, mine);
    await next();
    mine.incoming = undefined;
    mine.answeredAt = performance.now();
    if (c.res.status < 400) {
      const copy = c.res.clone();
      note(copy);
      // Some answers take minutes, and nobody waits here for their end.
      weigh(mine, copy.clone(), known).catch(() => {});
    } else {
      // A refused request has changed nothing, so it is simply tried again.
      note();
      if (known.get(request) === mine) known.delete(request);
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
