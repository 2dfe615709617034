/*
 * Lets the signed-in person list, create and revoke their tokens for other programs. What a token
 * may be allowed comes from `PROGRAM_ROUTES`, so a new route there is offered here without a
 * change. Every call passes the owner of the request on to `ApiTokens`.
 */
import { Hono } from 'hono';
import type { ApiTokens } from '../api-tokens';
import type { Env } from '../context';
import { readAll, bodyOf, idParam, list, maybe, oneOf, refuse, text, type Reader } from '../input';
import { PROGRAM_ROUTES } from './v1';

/**
 * The set keeps a scope from being listed twice if several routes share it.
 */
const scopes = [...new Set(PROGRAM_ROUTES.map(({ scope }) => scope))];

const line: Reader<string> = (value, name) =>
  text(value, name).trim() || refuse('server.name_needed');

/** Reads a time in the future. A time such as "2027-01-02 22:00:00" is in UTC. */
const later: Reader<number> = (value, name) => {
  // "2027-01-02 22:00:00" becomes "2027-01-02T22:00:00Z". A "Z" at the end is cut first, so that
  // there aren't two.
  const at = Date.parse(`${text(value, name).replace(' ', 'T').replace(/Z$/, '')}Z`);
  // An unreadable time gives NaN, which is not greater than anything, so it is refused like a past
  // one.
  return at > Date.now() ? at : refuse('server.must_be_future', 400, { name });
};

/**
 * Requests for the tokens that administrators give to other programs. Each of them sees only their
 * own.
 */
export const tokens = (tokens: ApiTokens) =>
  new Hono<Env>()
    .get('/', (c) =>
      c.json({
        tokens: tokens.of(c.get('owner')),
        known_scopes: scopes,
        scope_descriptions: Object.fromEntries(
          PROGRAM_ROUTES.map(({ scope, description }) => [scope, description]),
        ),
        mcp_state: { enabled: false, write: false, destroy: false },
      }),
    )
    .post('/', async (c) => {
      const asked = readAll(await bodyOf(c), {
        name: line,
        scopes: list(oneOf(...scopes)),
        expires_at: maybe(later),
      });
      // Each program route asks for a scope, so a token without one would open nothing.
      if (!asked.scopes.length) refuse('server.scope_needed');
      return c.json(tokens.create(c.get('owner'), asked.name, asked.scopes, asked.expires_at));
    })
    .delete('/:id', (c) => {
      tokens.revoke(c.get('owner'), idParam(c));
      return c.json({ ok: true });
    });
