import { randomBytes } from 'node:crypto';
import { HOUR } from '@/domain/lengths-of-time';
import type { CurrentUser } from '@/domain/records';
import type { AppConfig } from './app-config';
import type { Sql } from './database';
import { refuse } from './input';
import { hashNewPassword } from './new-password';
import { digest, hashPassword, isHashOfToday } from './passwords';
import { links, programAccess, personal } from './schema';
import { stamp } from './times';
import { keepWayIn } from './way-in';

/** The owner of everything that is saved while there are no accounts. */
export const NOBODY = 0;

export interface Account {
  id: number;
  username: string;
  password: string | null;
  role: 'admin' | 'user';
  full_name: string | null;
  nickname: string | null;
  email: string | null;
  /**
   * The mail address as a provider or an administrator has given it. People can change `email` to
   * any address, so that one proves nothing.
   */
  vouched_email: string | null;
  avatar_url: string | null;
  birthday: string | null;
  gender: string | null;
  created_at: string;
}
export interface Session {
  token: string;
  csrf: string;
  provider: number | null;
  id_token: string | null;
  account: Account;
}
export interface NewAccount {
  username: string;
  password?: string | null;
  role?: 'admin' | 'user' | null;
  full_name?: string | null;
  nickname?: string | null;
  email?: string | null;
}

interface Options {
  onlyFirst?: boolean;
  /** Runs first, in the same transaction. */
  first?: () => void;
  /** This session stays open; all others of the account end. */
  except?: Session;
}

const ONE_USER = 'one_user_since';

const secret = () => randomBytes(24).toString('base64url');

export function userOf({ password, vouched_email: _, ...account }: Account): CurrentUser {
  return { ...account, has_password: !!password };
}

export class Accounts {
  constructor(
    readonly sql: Sql,
    readonly config: AppConfig,
  ) {}

  exist(): boolean {
    return !!this.sql.get('SELECT 1 FROM accounts LIMIT 1');
  }
  /**
   * Returns whether nobody has used this server yet: it never had an account, and nothing is saved.
   */
  areAwaited(): boolean {
    const found = personal.map((table) => `EXISTS (SELECT 1 FROM ${table})`).join(' OR ');
    return !this.sql.get(
      `SELECT 1 FROM sqlite_sequence WHERE name = 'accounts' UNION ALL SELECT 1 WHERE ${found}`,
    );
  }
  all(): Account[] {
    return this.sql.all('SELECT * FROM accounts ORDER BY id');
  }
  get(id: number): Account | undefined {
    return this.sql.get('SELECT * FROM accounts WHERE id = ?', id);
  }
  /** Returns whether the owner still exists. `NOBODY` does until somebody has an account. */
  isThere(owner: number): boolean {
    return owner === NOBODY ? !this.exist() : !!this.get(owner);
  }
  named(username: string): Account | undefined {
    return this.sql.get('SELECT * FROM accounts WHERE username = ?', username.trim());
  }

  /**
   * Makes an account. The first one becomes the administrator's, and takes over all that was saved
   * before it. If `first` throws, nothing is changed.
   */
  async create(
    account: NewAccount,
    { onlyFirst = false, first: use }: Options = {},
  ): Promise<Account> {
    const username = account.username.trim();
    if (!username) refuse('server.user_name_needed');
    const password = account.password == null ? null : await this.#hash(account.password);
    return this.sql.write(() => {
      use?.();
      if (this.named(username)) refuse('server.name_taken', 409, { username });
      const first = !this.exist();
      if (onlyFirst && !first) refuse('server.administrator_adds_accounts', 403);
      // Devices store settings and copies under this id. It comes from the clock, so that no other
      // server gives the same one.
      const id = this.sql.tick();
      this.sql.run(
        `INSERT INTO accounts
           (id, username, password, role, full_name, nickname, email, vouched_email, created_at)
         VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?7, ?8)`,
        id,
        username,
        password,
        first ? 'admin' : (account.role ?? 'user'),
        account.full_name ?? null,
        account.nickname ?? null,
        account.email ?? null,
        (first && this.beganAt()) || stamp(id),
      );
      if (first) {
        this.#handOver(NOBODY, id);
        this.config.forget(ONE_USER);
      }
      return this.get(id)!;
    });
  }

  update(id: number, changes: Partial<Account>): Account {
    for (const [column, value] of Object.entries(changes))
      this.sql.run(`UPDATE accounts SET ${column} = ? WHERE id = ?`, value, id);
    return this.get(id)!;
  }

  /** Sets the password, and ends all other sessions of the account. */
  async setPassword(id: number, password: string, { except, first: use }: Options = {}) {
    const hash = await this.#hash(password);
    this.sql.write(() => {
      use?.();
      this.update(id, { password: hash });
      const ownToken = except?.token ?? '';
      this.sql.run('DELETE FROM sessions WHERE account = ? AND token <> ?', id, ownToken);
      this.sql.run('DELETE FROM one_time_links WHERE account = ?', id);
    });
  }

  /** Replaces a hash of an earlier version. This needs the password, so it happens at the next sign-in. */
  async renewHash({ id, password: known }: Account, typed: string): Promise<void> {
    if (!known || isHashOfToday(known)) return;
    const hash = await hashPassword(typed);
    // The person may have changed the password in the meantime.
    this.sql.run('UPDATE accounts SET password = ? WHERE id = ? AND password = ?', hash, id, known);
  }

  setRole(id: number, role: Account['role']): Account {
    return this.#keepAdministrator(() => this.update(id, { role }));
  }

  /** Deletes the account and everything that its person has saved. */
  remove(account: Account): void {
    const remove = () => {
      this.#erase(account.id);
      this.sql.run('DELETE FROM accounts WHERE id = ?', account.id);
      if (!this.exist()) this.#forgetWaysIn();
    };
    this.sql.write(() => (this.all().length > 1 ? this.#keepAdministrator(remove) : remove()));
  }

  /**
   * Ends all accounts. From then on the server has one user, who doesn't sign in and goes on with
   * the data of `keeper`. Everybody else's is deleted. Without a keeper the one user gets the first
   * administrator's data, and nobody's diary is deleted.
   */
  removeAll(keeper?: Account): void {
    this.sql.write(() => {
      const all = this.all();
      // Only administrators could see and revoke the access of other programs, and there are none
      // any more.
      for (const table of programAccess) this.sql.run(`DELETE FROM ${table}`);
      if (keeper) for (const { id } of all) if (id !== keeper.id) this.#erase(id);
      const heir = keeper ?? all.find(({ role }) => role === 'admin');
      if (heir) {
        this.#handOver(heir.id, NOBODY);
        this.config.set(ONE_USER, heir.created_at);
      }
      // Nobody could end the other accounts' links with makers of watches any more.
      for (const table of links) this.sql.run(`DELETE FROM ${table} WHERE owner <> ?`, NOBODY);
      this.sql.run('DELETE FROM accounts');
      this.#forgetWaysIn();
    });
  }

  /**
   * Returns when the account was made whose data the one user of a server without accounts goes on
   * with. A phone recognises its person by this date, whatever id their next account gets.
   */
  beganAt = (): string | undefined => this.config.get(ONE_USER);

  /**
   * Opens a session. The token contains the account's id, because a phone has to know whose data it
   * may keep. The server stores only the token's digest.
   */
  open(account: Account, from: { provider?: number; idToken?: string } = {}) {
    const payload = Buffer.from(JSON.stringify({ id: account.id })).toString('base64url');
    const token = `zv.${payload}.${secret()}`;
    const hours = Number(this.config.value('session_hours'));
    const csrf = this.#csrfBefore() ?? secret();
    this.sql.run('DELETE FROM sessions WHERE expires_at < ?', Date.now());
    this.sql.run(
      `INSERT INTO sessions (token, account, csrf, expires_at, provider, id_token)
       VALUES (?, ?, ?, ?, ?, ?)`,
      digest(token),
      account.id,
      csrf,
      hours ? Date.now() + hours * HOUR : null,
      from.provider ?? null,
      from.idToken ?? null,
    );
    return { token, csrf, hours };
  }

  session(token: string): Session | undefined {
    const row = this.sql.get<Omit<Session, 'account'> & { account: number }>(
      'SELECT * FROM sessions WHERE token = ? AND coalesce(expires_at > ?, TRUE)',
      digest(token),
      Date.now(),
    );
    return row && { ...row, account: this.get(row.account)! };
  }
  /**
   * Notes that this browser is now signed in at a provider, too. Otherwise signing out would end only
   * the session here, and whoever uses the browser next could come back without a password.
   */
  joinProvider({ token }: Session, from: { provider: number; idToken: string }): void {
    this.sql.run(
      'UPDATE sessions SET provider = ?, id_token = ? WHERE token = ? AND provider IS NULL',
      from.provider,
      from.idToken,
      token,
    );
  }
  close(session: Session): void {
    this.sql.run('DELETE FROM sessions WHERE token = ?', session.token);
  }

  /**
   * Returns the CSRF token of pages on a server without accounts. The first session takes it over,
   * because the page that made the first account goes on writing before it asks who is signed in.
   */
  csrfBeforeAccounts(): string {
    return this.config.once('csrf', secret);
  }
  #csrfBefore(): string | undefined {
    const csrf = this.config.get('csrf');
    this.config.forget('csrf');
    return csrf;
  }

  #hash = (password: string) =>
    hashNewPassword(password, { isStrict: this.config.value('password_policy') === 'strong' });

  /** Refuses a change after which no administrator could sign in. */
  #keepAdministrator<Result>(work: () => Result): Result {
    return keepWayIn(
      this,
      () => {
        const result = work();
        if (!this.all().some(({ role }) => role === 'admin'))
          refuse('server.only_administrator', 409);
        return result;
      },
      'server.administrator_shut_out',
    );
  }

  /** Deletes what would let people in, after the last account is gone. */
  #forgetWaysIn(): void {
    // Anybody with such a link would become the first user, and so the administrator.
    this.sql.run('DELETE FROM one_time_links');
    // The next account can only have a password, so passwords must be allowed.
    this.config.forget('password_login');
  }

  #erase(owner: number): void {
    for (const table of personal) this.sql.run(`DELETE FROM ${table} WHERE owner = ?`, owner);
  }
  #handOver(from: number, to: number): void {
    for (const table of personal)
      this.sql.run(`UPDATE OR REPLACE ${table} SET owner = ? WHERE owner = ?`, to, from);
  }
}
