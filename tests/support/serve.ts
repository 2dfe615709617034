import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { listen } from '../../server/listen';
import { serveServices } from '../../dev/services';
import { Accounts } from '../../server/accounts';
import { createApp } from '../../server/app';
import { AppConfig } from '../../server/app-config';
import { openDatabase, Sql } from '../../server/database';
import { madeUpWatches } from '../../dev/made-up/routes/watches';
import { Secrets } from '../../server/secrets';
import { Faults } from './faults';

type Headers = Record<string, string>;

/** One client of a server, with the headers that say who it is. */
export class Client {
  constructor(
    readonly url: string,
    readonly headers: Headers = {},
  ) {}

  async send(method: string, path: string, body?: unknown, headers: Headers = {}) {
    const json: Headers = body === undefined ? {} : { 'Content-Type': 'application/json' };
    return fetch(`${this.url}/api${path}`, {
      method,
      headers: { ...json, ...this.headers, ...headers },
      body: body === undefined ? undefined : JSON.stringify(body),
      redirect: 'manual',
    });
  }

  /** The answer of a call that must succeed. */
  // eslint-disable-next-line @typescript-eslint/no-explicit-any
  async call(method: string, path: string, body?: unknown): Promise<any> {
    const response = await this.send(method, path, body);
    const answer = await response.json();
    if (!response.ok) throw new Error(`${response.status} ${answer.error}`);
    return answer;
  }
  get = (path: string) => this.call('GET', path);
  put = (path: string, body: unknown) => this.call('PUT', path, body);
  post = (path: string, body: unknown = {}) => this.call('POST', path, body);
  del = (path: string) => this.call('DELETE', path);
}

/**
 * A server over HTTP with a real file; without `dist` it has no page. It counts as used, unless `isNew`:
 * then it asks for its first account.
 */
export async function serve(basePath = '', dist?: string, { isNew = false } = {}) {
  const folder = await mkdtemp(join(tmpdir(), 'zelvora-'));
  const database = openDatabase(folder);
  // Nobody pulls the plug of a test.
  database.exec('PRAGMA synchronous = OFF');
  // As after accounts that are gone again.
  if (!isNew) database.exec("INSERT INTO sqlite_sequence (name, seq) VALUES ('accounts', 0)");
  const faults = new Faults();
  const outside = await serveServices(0, faults);
  const services = outside.addresses;
  const app = createApp({
    ...{ database, folder, dist: dist ?? folder, basePath, faults, services },
    watches: madeUpWatches,
  });
  const { url, close } = await listen(app, 0, '127.0.0.1');
  const anybody = new Client(url + basePath);

  const sql = new Sql(database);
  const accounts = new Accounts(sql, new AppConfig(sql, new Secrets(folder)));

  /** A phone of this account, which is made without a password if it is new: its token says who asks. */
  async function signUp(username: string): Promise<Client> {
    const account = accounts.named(username) ?? (await accounts.create({ username }));
    const { token } = accounts.open(account);
    return new Client(anybody.url, { Authorization: `Bearer ${token}` });
  }
  return {
    folder,
    faults,
    services,
    mail: outside.mail,
    anybody,
    signUp,
    async stop() {
      await close();
      await outside.close();
      database.close();
      await rm(folder, { recursive: true });
    },
  };
}
