import { isIPv4 } from 'node:net';
import type { Context as Request } from 'hono';
import { createMiddleware } from 'hono/factory';
import { html } from 'hono/html';
import type { Context } from './context';
import { refuse } from './input';

/** Names that only exist in a home network: without a dot, or with an ending that nobody can register. */
const AT_HOME = /^[^.]+$|\.(local|lan|home\.arpa|internal)$/;

const nameOf = (host: string) => host.trim().toLowerCase().replace(/:\d+$/, '');

function isOwn(name: string): boolean {
  const allowed = (process.env.ALLOWED_HOSTS ?? '').split(/[\s,]+/).map(nameOf);
  return AT_HOME.test(name) || isIPv4(name) || allowed.includes(name);
}

/**
 * Returns the names by which a request calls this server. A proxy may use a name of its own, and
 * says beside it which one the browser has used.
 */
const namesOf = (c: Request) =>
  [c.req.header('host'), c.req.header('x-forwarded-host')]
    .flatMap((hosts) => hosts?.split(',') ?? [])
    .map(nameOf);

/**
 * Anybody can let a domain of theirs lead to this server's address. Browsers would then treat their
 * page as one of this server, and it could read the diary where nobody has to sign in. So a server
 * without accounts accepts only names of its own.
 */
export const onlyOwnNames = ({ accounts, basePath }: Context) =>
  createMiddleware(async (c, next) => {
    const strange = namesOf(c).find((name) => !isOwn(name));
    if (strange === undefined || accounts.exist()) return next();
    if (c.req.path.startsWith(`${basePath}/api/`))
      refuse('server.strange_name', 403, { name: strange });
    return c.html(howToAllow(strange), 403);
  });

const howToAllow = (name: string) =>
  html`<!doctype html>
    <html lang="en">
      <head>
        <meta name="viewport" content="width=device-width" />
        <title>Zelvora</title>
        <style>
          :root {
            color-scheme: light dark;
            background: light-dark(#f5f7fa, #0a0b0f);
            font:
              1rem/1.6 system-ui,
              sans-serif;
          }
          body {
            max-width: 34rem;
            margin: 15vh auto;
            padding: 0 1.5rem;
          }
          h1 {
            font-size: 1.5rem;
            line-height: 1.3;
          }
          pre {
            padding: 0.75rem 1rem;
            border-radius: 0.75rem;
            background: light-dark(#fff, #171922);
            white-space: pre-wrap;
            overflow-wrap: anywhere;
          }
        </style>
      </head>
      <body>
        <h1>Is ${name} yours?</h1>
        <p>
          This Zelvora has no accounts yet: whoever reaches it can read the diary. Other websites
          could do so by giving it a name of theirs, so it answers to your own names only.
        </p>
        <p>If the name is yours, start the server with it:</p>
        <pre>ALLOWED_HOSTS=${name} npm start</pre>
        <p>Or add an account. Then it answers to every name, and asks who is there:</p>
        <pre>npm run account NAME PASSWORD</pre>
      </body>
    </html>`;
