import { randomBytes } from 'node:crypto';
import { validatePassword } from '@/domain/passwords';
import type { CurrentUser } from '@/domain/records';
import type { Config } from './config';
import type { Sql } from './database';
import { refuse } from './input';
import { digest, hashPassword } from './passwords';
import { personal } from './schema';
import { stamp } from './times';

/** Owns what is saved while there are no accounts. */
export const NOBODY = 0;

export interface Account {
  id: number;
  username: string;
  password: string | null;
  role: 'admin' | 'user';
  full_name: string | null;
  nickname: string | null;
  email: string | null;
  /** The address as a provider or an administrator has given it: people can call themselves anything. */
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

const secret = () => randomBytes(24).toString('base64url');

export function userOf({ password, vouched_email: _, ...account }: Account): CurrentUser {
  return { ...account, has_password: !!password };
}

function hashNewPassword(password: string): Promise<string> {
  const problem = validatePassword(password);
  return problem ? refuse(problem) : hashPassword(password);
}

export class Accounts {
  constructor(
    readonly sql: Sql,
    readonly config: Config,
  ) {}

  exist(): boolean {
    return !!this.sql.get('SELECT 1 FROM accounts LIMIT 1');
  }
  /** Nobody has used this server yet: it never had an account, and nothing is saved. */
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
  named(username: string): Account | undefined {
    return this.sql.get('SELECT * FROM accounts WHERE username = ?', username.trim());
  }

  /** The first account is the administrator and takes over all that was saved before it. */
  async create(account: NewAccount, { onlyFirst = false } = {}): Promise<Account> {
    const username = account.username.trim();
    if (!username) refuse('A user name is needed.');
    const password = account.password == null ? null : await hashNewPassword(account.password);
    return this.sql.write(() => {
      if (this.named(username)) refuse(`There is already an account named ${username}.`, 409);
      const first = !this.exist();
      if (onlyFirst && !first) refuse('Only an administrator can add accounts.', 403);
      const { id } = this.sql.run(
        `INSERT INTO accounts
           (username, password, role, full_name, nickname, email, vouched_email, created_at)
         VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?6, ?7)`,
        username,
        password,
        first ? 'admin' : (account.role ?? 'user'),
        account.full_name ?? null,
        account.nickname ?? null,
        account.email ?? null,
        stamp(this.sql.tick()),
      );
      if (first) this.#handOver(NOBODY, id);
      return this.get(id)!;
    });
  }

  update(id: number, changes: Partial<Account>): Account {
    for (const [column, value] of Object.entries(changes))
      this.sql.run(`UPDATE accounts SET ${column} = ? WHERE id = ?`, value, id);
    return this.get(id)!;
  }

  /** Whoever else is signed in with this account has to sign in again. */
  async setPassword(id: number, password: string, { except }: { except?: Session } = {}) {
    const hash = await hashNewPassword(password);
    this.sql.write(() => {
      this.update(id, { password: hash });
      const kept = except?.token ?? '';
      this.sql.run('DELETE FROM sessions WHERE account = ? AND token <> ?', id, kept);
    });
  }

  /** With all that its person saved. */
  remove(account: Account): void {
    this.sql.write(() => {
      const others = this.all().filter(({ id }) => id !== account.id);
      if (others.length && !others.some(({ role }) => role === 'admin'))
        refuse('You are the only administrator. Make somebody else one first.', 409);
      for (const table of personal)
        this.sql.run(`DELETE FROM ${table} WHERE owner = ?`, account.id);
      this.sql.run('DELETE FROM accounts WHERE id = ?', account.id);
    });
  }

  /** Back to one user without a sign-in, who goes on with the first administrator's data. */
  removeAll(): void {
    this.sql.write(() => {
      const admin = this.all().find(({ role }) => role === 'admin');
      if (admin) this.#handOver(admin.id, NOBODY);
      this.sql.run('DELETE FROM accounts');
    });
  }

  /**
   * Opens a session. Its token says whose it is, since a phone asks it whose data it may keep; the
   * server knows only its digest.
   */
  open(account: Account, from: { provider?: number; idToken?: string } = {}) {
    const payload = Buffer.from(JSON.stringify({ id: account.id })).toString('base64url');
    const token = `zv.${payload}.${secret()}`;
    const hours = Number(this.config.get('session_hours') ?? 8760);
    this.sql.run('DELETE FROM sessions WHERE expires_at < ?', Date.now());
    this.sql.run(
      `INSERT INTO sessions (token, account, csrf, expires_at, provider, id_token)
       VALUES (?, ?, ?, ?, ?, ?)`,
      digest(token),
      account.id,
      this.#csrfBefore() ?? secret(),
      hours ? Date.now() + hours * 3_600_000 : null,
      from.provider ?? null,
      from.idToken ?? null,
    );
    return { token, hours };
  }

  session(token: string): Session | undefined {
    const row = this.sql.get<Omit<Session, 'account'> & { account: number }>(
      'SELECT * FROM sessions WHERE token = ? AND coalesce(expires_at > ?, TRUE)',
      digest(token),
      Date.now(),
    );
    return row && { ...row, account: this.get(row.account)! };
  }
  close(session: Session): void {
    this.sql.run('DELETE FROM sessions WHERE token = ?', session.token);
  }

  /**
   * While there are no accounts a page gets this one. The first session takes it over, for the page
   * that made the first account goes on writing before it asks who is signed in.
   */
  csrfBeforeAccounts(): string {
    return this.config.once('csrf', secret);
  }
  #csrfBefore(): string | undefined {
    const csrf = this.config.get('csrf');
    this.config.forget('csrf');
    return csrf;
  }

  #handOver(from: number, to: number): void {
    for (const table of personal)
      this.sql.run(`UPDATE OR REPLACE ${table} SET owner = ? WHERE owner = ?`, to, from);
  }
}
