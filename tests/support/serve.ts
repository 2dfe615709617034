import { randomUUID } from 'node:crypto';
import { copyFile, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { listen } from '../../server/listen';
import { serveServices } from '../../dev/services';
import { Accounts } from '../../server/accounts';
import { createApp } from '../../server/app';
import { AppConfig } from '../../server/app-config';
import { openDatabase, Sql } from '../../server/database';
import { Secrets } from '../../server/secrets';
import { Faults } from './faults';

type Headers = Record<string, string>;

/** A client of a server. Its headers say who it is. */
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

interface Options {
  isNew?: boolean;
  /** Whether the server also does scheduled work, such as backups. */
  keepsTime?: boolean;
}

/**
 * Starts a server over HTTP, with a database in a real file. Without `dist` it has no page. With
 * `isNew` it asks for its first account. Otherwise it counts as used.
 */
export async function serve(
  basePath = '',
  dist?: string,
  { isNew = false, keepsTime = false }: Options = {},
) {
  const folder = await mkdtemp(join(tmpdir(), 'zelvora-'));
  const faults = new Faults();
  const outside = await serveServices(0, faults);
  const services = outside.addresses;

  async function start(port = 0, path = basePath) {
    const database = openDatabase(folder);
    // A test doesn't lose power, so nothing has to wait for the disk.
    database.exec('PRAGMA synchronous = OFF');
    const page = { dist: dist ?? folder, basePath: path };
    const app = createApp({ database, folder, ...page, faults, services, keepsTime });
    const listening = await listen(app, port, '127.0.0.1');
    const sql = new Sql(database);
    const accounts = new Accounts(sql, new AppConfig(sql, new Secrets(folder)));
    faults.hasStopped = false;
    const stop = async () => {
      await listening.close();
      faults.hasStopped = true;
      database.close();
    };
    return { ...listening, database, accounts, stop };
  }
  let running = await start();
  // The database then looks as if accounts had been deleted.
  if (!isNew)
    running.database.exec("INSERT INTO sqlite_sequence (name, seq) VALUES ('accounts', 0)");
  const anybody = new Client(running.url + basePath);
  const redirects = JSON.stringify([`${anybody.url}/api/auth/oidc/callback/`]);
  await fetch(`${outside.url}/keycloak/redirects`, { method: 'PUT', body: redirects });
  // Tests look only for their own requests.
  faults.requests.length = 0;

  /**
   * Returns a client that is signed in as a phone is. If the account is new, it is made without a
   * password.
   */
  async function signUp(username: string): Promise<Client> {
    const { accounts } = running;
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
    /**
     * Stops the server in the middle of its work and starts it again, maybe under another path. Meanwhile
     * something may happen.
     */
    async restart(meanwhile: () => unknown = () => {}, path = basePath) {
      await running.stop();
      await meanwhile();
      running = await start(running.port, path);
    },
    /**
     * Deletes the database, as if the disk had died. Then the server comes back at the same address
     * with an earlier copy, or empty.
     */
    async comeBack(copy?: string) {
      await running.stop();
      for (const name of ['server.db', 'server.db-wal', 'server.db-shm'])
        await rm(join(folder, name), { force: true });
      if (copy) await copyFile(copy, join(folder, 'server.db'));
      running = await start(running.port);
    },
    /** Copies the database and returns the path of the copy. */
    async copy(): Promise<string> {
      const copy = join(folder, `copy-${randomUUID()}.db`);
      running.database.prepare('VACUUM INTO ?').run(copy);
      return copy;
    },
    async stop() {
      await running.stop();
      await outside.close();
      await rm(folder, { recursive: true });
    },
  };
}
