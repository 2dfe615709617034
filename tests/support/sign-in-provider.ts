/*
 * A small Hono app for tests that stores a sign-in provider through the server's own context and
 * answers with its id.
 */
import { Hono } from 'hono';
import { KEYCLOAK_CLIENT } from '../../dev/services/keycloak';
import type { Context } from '../../server/context';
import { originOf } from '../../server/session';

/** `POST /` puts the Keycloak of the outside services on the sign-in page. */
export const provider = ({ basePath, signInProviders, services }: Context) =>
  new Hono().post('/', async (c) => {
    const { origin } = new URL(services!.openFoodFacts);
    // Fields of the request's JSON come last and override these defaults; without a readable body
    // the defaults stand alone.
    const { id } = signInProviders.create({
      ...KEYCLOAK_CLIENT,
      display_name: 'Kitchen Key',
      issuer_url: `${origin}/keycloak/realms/home`,
      redirect_uris: [`${originOf(c)}${basePath}/api/auth/oidc/callback/:providerId`],
      auto_register_new_users: 1,
      auto_link_verified_email: 1,
      ...((await c.req.json().catch(() => ({}))) as object),
    });
    return c.json({ id });
  });
