import { randomBytes, randomUUID } from 'node:crypto';
import { Hono, type Context } from 'hono';
import { html } from 'hono/html';

/** An app that may ask people for their readings. Somebody has registered it. */
export interface RegisteredApp {
  id: string;
  secret: string;
  redirects: string[];
  isPublished: boolean;
}
/** Somebody's permission for an app to read what was measured. */
export interface Grant {
  app: RegisteredApp;
  /** The number of the made-up person. */
  account: number;
  scope: string;
  /** Whether the app may go on reading when the person is away. */
  isLasting: boolean;
  at: number;
  /** The tokens that are valid, each with the moment at which it ends. */
  refresh: Map<string, number>;
  access: Map<string, number>;
}
interface Asked {
  grant: Grant;
  redirect: string;
  challenge: string | undefined;
  until: number;
}

type Content = ReturnType<typeof html>;
type Query = Record<string, string | undefined>;

/** What differs between the makers. */
interface Manners {
  /** Returns why people can't be sent back to an address, or nothing if they can. */
  refusalOf: (redirect: string) => Promise<string | undefined>;
  /** Returns what is wrong with the question that an app has sent somebody with, if anything is. */
  problemOf: (asked: Query) => string | undefined;
  /** Whether people tick what they allow. At first no box is ticked. */
  hasBoxes?: boolean;
  isLasting?: (asked: Query) => boolean;
}

/**
 * What both makers of watches have in common: people register apps, are asked whether an app may
 * read their data, and can take that back.
 */
export class Consent {
  readonly #apps = new Map<string, RegisteredApp>();
  readonly #codes = new Map<string, Asked>();
  #grants: Grant[] = [];

  constructor(
    readonly name: string,
    /** In milliseconds. A code is valid for this long. */
    readonly patience: number,
    readonly manners: Manners,
  ) {}

  #page = (c: Context, content: Content, status: 200 | 400 = 200) =>
    c.html(
      html`<!doctype html>
        <html lang="en">
          <head>
            <meta name="viewport" content="width=device-width" />
            <title>${this.name}, made up</title>
            <style>
              :root {
                color-scheme: light dark;
                font: 17px/1.5 system-ui;
              }
              body {
                max-width: 32rem;
                margin: 8vh auto;
                padding: 0 1.25rem;
              }
              label {
                display: block;
                margin: 0.75rem 0;
              }
              input:not([type='checkbox']) {
                box-sizing: border-box;
                width: 100%;
                min-height: 44px;
                padding: 0 0.75rem;
                font: inherit;
              }
              button {
                min-height: 44px;
                margin: 0.25rem 0.5rem 0.25rem 0;
                padding: 0 1.25rem;
                font: inherit;
              }
            </style>
          </head>
          <body>
            <h1>${this.name}</h1>
            <p>
              This page stands in for ${this.name}. What it hands over is made up, and of a person
              who doesn't exist.
            </p>
            ${content}
          </body>
        </html>`,
      status,
    );

  register(redirects: string[], isPublished = true): RegisteredApp {
    const app = {
      id: `app-${randomUUID()}`,
      secret: randomBytes(20).toString('hex'),
      redirects,
      isPublished,
    };
    this.#apps.set(app.id, app);
    return app;
  }
  appOf = (form: Record<string, unknown>): RegisteredApp | undefined => {
    const app = this.#apps.get(String(form.client_id));
    return app?.secret === form.client_secret ? app : undefined;
  };
  known = (id: unknown): RegisteredApp | undefined => this.#apps.get(String(id));

  /** The page on which apps are registered. */
  console = () =>
    new Hono()
      .get('/*', (c) =>
        this.#page(
          c,
          html`<form method="post">
            <label>Callback address <input name="redirect" type="url" required autofocus /></label>
            <label><input type="checkbox" name="published" checked /> Publish this app</label>
            <button>Create app</button>
          </form>`,
        ),
      )
      .post('/*', async (c) => {
        const form = await c.req.parseBody();
        const redirect = String(form.redirect);
        const refusal = await this.manners.refusalOf(redirect);
        if (refusal) return this.#page(c, html`<p role="alert">${refusal}</p>`, 400);
        const { id, secret } = this.register([redirect], !!form.published);
        return this.#page(
          c,
          html`<label>Client ID <input readonly value="${id}" /></label>
            <label>Client secret <input readonly value="${secret}" /></label>`,
        );
      });

  /** The page on which people are asked. */
  ask = () =>
    new Hono()
      .get('/', (c) => {
        const { client_id, redirect_uri = '', response_type, state, scope = '' } = c.req.query();
        const isRegistered = this.known(client_id)?.redirects.includes(redirect_uri);
        const problem = !isRegistered
          ? `redirect_uri_mismatch: ${redirect_uri}`
          : response_type !== 'code' || !state
            ? 'invalid_request'
            : this.manners.problemOf(c.req.query());
        if (problem) return this.#page(c, html`<p role="alert">${problem}</p>`, 400);
        const boxes = this.manners.hasBoxes ? scope.split(' ') : [];
        return this.#page(
          c,
          html`<p>May Zelvora read what was measured?</p>
            <form method="post">
              <label>Account <input name="account" type="number" min="1" value="1" /></label>
              ${boxes.map(
                (one) =>
                  html`<label
                    ><input type="checkbox" name="ticked" value="${one}" />
                    ${one.split(/[./]/).at(-2)}</label
                  >`,
              )}
              <button name="answer" value="yes">Allow</button>
              <button name="answer" value="no">Deny</button>
            </form>`,
        );
      })
      .post('/', async (c) => {
        const asked = c.req.query();
        const { client_id, redirect_uri, state = '', code_challenge } = asked;
        const { account, answer, ticked = [] } = await c.req.parseBody({ all: true });
        const scope = this.manners.hasBoxes ? [ticked].flat().join(' ') : (asked.scope ?? '');
        const back = new URL(redirect_uri!);
        back.searchParams.set('state', state);
        if (answer === 'yes' && scope) {
          const code = randomUUID();
          const grant = {
            app: this.known(client_id)!,
            account: Number(account ?? 1),
            scope,
            isLasting: this.manners.isLasting?.(asked) ?? true,
            at: Date.now(),
            refresh: new Map(),
            access: new Map(),
          };
          const until = Date.now() + this.patience;
          this.#codes.set(code, {
            grant,
            redirect: redirect_uri!,
            challenge: code_challenge,
            until,
          });
          back.searchParams.set('code', code);
        } else back.searchParams.set('error', 'access_denied');
        return c.redirect(back.href);
      });

  /** The page on which people take their permission back. */
  account = () =>
    new Hono()
      .get('/', (c) =>
        this.#page(
          c,
          this.#grants.length
            ? html`<p>Zelvora may read your data.</p>
                <form method="post"><button>Take access away</button></form>`
            : html`<p>Zelvora has no access to your data.</p>`,
        ),
      )
      .post('/', (c) => {
        this.#grants = [];
        return c.redirect(c.req.path);
      });

  /** Returns what a code was made for. It is valid once, and only with the same address and app. */
  grantFor(app: RegisteredApp, code: unknown, redirect: unknown): Omit<Asked, 'until'> | undefined {
    const asked = this.#codes.get(String(code));
    this.#codes.delete(String(code));
    const isGood = asked && asked.grant.app === app && asked.redirect === redirect;
    if (!isGood || asked.until < Date.now()) return undefined;
    this.#grants.push(asked.grant);
    return asked;
  }
  revoke(grant: Grant | undefined): void {
    this.#grants = this.#grants.filter((one) => one !== grant);
  }
  of = (account: number): Grant[] => this.#grants.filter((one) => one.account === account);

  /** Returns the permission that a token belongs to, if the token is still valid. */
  by(kind: 'refresh' | 'access', token: unknown): Grant | undefined {
    const counts = (until = 0) => until > Date.now();
    return this.#grants.find((grant) => counts(grant[kind].get(String(token))));
  }
  static token(tokens: Map<string, number>, lasts: number): string {
    const token = randomUUID();
    tokens.set(token, Date.now() + lasts);
    return token;
  }
}

const LOCAL = /^http:\/\/(localhost|127\.0\.0\.1)(:\d+)?\//;
const AT_HOME = /\.(local|lan|home|internal|home\.arpa)\//;
/**
 * Returns whether people can be led to an address. Both providers demand https and a public name,
 * except on the person's own computer.
 */
export const isReachable = (redirect: string) =>
  LOCAL.test(redirect) ||
  (/^https:\/\/[^/]+\.[a-z]{2,}(:\d+)?\//.test(redirect) && !AT_HOME.test(redirect));

export const bearerIn = (c: Context) => c.req.header('authorization')?.replace('Bearer ', '');
