import type { Context as Request } from 'hono';
import type { TextKey } from '@/domain/text-key';
import { createMiddleware } from 'hono/factory';
import type { Context, Env } from './context';
import { refuse } from './input';

/**
 * Returns whether a request comes from an administrator. On a server without accounts its one user
 * is one.
 */
export const isAdministrator = ({ accounts }: Context, c: Request<Env>): boolean =>
  !accounts.exist() || c.get('session')?.account.role === 'admin';

/** Lets only administrators through. It comes after `onlySignedIn`. */
export const onlyAdministrators = (
  context: Context,
  refusal: TextKey = 'server.only_administrators',
) =>
  createMiddleware<Env>(async (c, next) => {
    if (!isAdministrator(context, c)) refuse(refusal, 403);
    await next();
  });
